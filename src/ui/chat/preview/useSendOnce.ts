import { useRef } from "react";

/**
 * For the "Send" of a preview, which closes once all is stored. A second press, also one while it is closing, would send
 * everything twice.
 */
export function useSendOnce<Sent>(close: (sent: Sent) => void) {
  const isSending = useRef(false);
  return async (send: () => Promise<Sent | undefined>): Promise<void> => {
    if (isSending.current) return;
    isSending.current = true;
    const sent = await send();
    if (sent) close(sent);
    else isSending.current = false;
  };
}

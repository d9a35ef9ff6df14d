/*
 * Fills the chat header's server slot, telling it whom the chat is with; special numbers get no
 * slot.
 */
import { useMemo } from "react";
import { isSpecialNumber } from "@/core/helpers/people";
import { ServerSlot } from "@/ui/home/layouts/ServerSlot";
import { useChat } from "../session/context";
import { peerName } from "../session/state";

export function ChatServerSlot() {
  const userNumber = useChat(({ otherUser }) => otherUser.userNumber);
  const name = useChat(peerName);
  // Keeps the same object until number or name changes.
  const context = useMemo(() => ({ chat: { userNumber, name } }), [userNumber, name]);
  return isSpecialNumber(userNumber) ? null : <ServerSlot slot="chat_header" context={context} />;
}

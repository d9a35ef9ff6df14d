import { useState } from "react";
import { useTransfer } from "@/core/media/progress";
import { useIsSocketConnected } from "@/core/state/socket";
import type { MessageRecord } from "@/wire/records/message";
import { hasFailed } from "../../message/deliveryMarks";

export interface Upload {
  status: "COMPRESSING" | "ENCRYPTING" | "SENDING";
  percent: number;
}

/** How far an own file is on its way out. Undefined once it is up, and while it has failed or waits. */
export function useUpload(message: MessageRecord): Upload | undefined {
  const transfer = useTransfer(message);
  const isConnected = useIsSocketConnected();
  // The row says a little later that the file is up. Meanwhile it mustn't look as if it went up anew.
  const [lastPercent, setLastPercent] = useState(0);
  if (transfer && transfer.percent !== lastPercent) setLastPercent(transfer.percent);
  if (!message.isMine || message.myOwnSyncMessage || message.isMsgSent) return undefined;
  // The file waits for its turn. Without a connection a clock says so.
  if (!transfer) {
    const isWaiting = isConnected && !message.isMediaUploaded && !hasFailed(message);
    return isWaiting ? { status: "SENDING", percent: lastPercent === 100 ? 100 : 0 } : undefined;
  }
  const { stage, percent } = transfer;
  if (stage === "compressing") return { status: "COMPRESSING", percent };
  return { status: percent > 0 ? "SENDING" : "ENCRYPTING", percent };
}

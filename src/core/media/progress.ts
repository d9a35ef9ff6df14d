/** How far each message's file has come. In memory only: how a transfer ended is on its row. */
import type { MessageRecord } from "@/wire/records/message";
import { createStore, useStore } from "../createStore";

export interface Transfer {
  stage: "compressing" | "uploading" | "downloading" | "decrypting";
  /** Whole, from 0 to 100. */
  percent: number;
}

type Subject = Pick<MessageRecord, "conversationId" | "user" | "created">;

const transfers = createStore<ReadonlyMap<string, Transfer>>(new Map());

const idOf = ({ conversationId, user, created }: Subject) => `${conversationId}:${user}:${created}`;

export const onTransferChange = transfers.subscribe;

export function transferOf(message: Subject): Transfer | undefined {
  return transfers.get().get(idOf(message));
}

/** Draws again only when this message's transfer moves. Nothing while it has none under way. */
export function useTransfer(message: Subject): Transfer | undefined {
  return useStore(transfers, (all) => all.get(idOf(message)));
}

/** `undefined` ends it. */
export function reportTransfer(message: Subject, transfer: Transfer | undefined): void {
  const known = transferOf(message);
  if (known?.stage === transfer?.stage && known?.percent === transfer?.percent) return;
  const next = new Map(transfers.get());
  if (transfer) next.set(idOf(message), transfer);
  else next.delete(idOf(message));
  transfers.set(next);
}

/** Begins a stage. The result takes its progress, from 0 to 1. */
export function beginStage(message: Subject, stage: Transfer["stage"]): (share: number) => void {
  const report = (share: number) =>
    reportTransfer(message, { stage, percent: Math.floor(share * 100) });
  report(0);
  return report;
}

/**
 * Each new connection tries again whatever hasn't gone out. So what failed on an earlier connection
 * only waits, and nobody is told of a failure that the next moment mends.
 */
import type { MessageRecord } from "@/wire/records/message";
import { createStore, useStore } from "../createStore";
import { isSocketConnected, socketState } from "../state/socket";

type Subject = Pick<MessageRecord, "conversationId" | "created">;

/** What was tried over the present connection, and can't go: uploads, and what a block holds back. */
const failed = createStore<ReadonlySet<string>>(new Set());

socketState.subscribe(() => {
  if (!isSocketConnected() && failed.get().size > 0) failed.set(new Set());
});

const idOf = ({ conversationId, created }: Subject) => `${conversationId}:${created}`;

export function noteFailedHere(message: Subject): void {
  if (isSocketConnected()) failed.set(new Set(failed.get()).add(idOf(message)));
}

export const hasFailedHere = (message: Subject) => failed.get().has(idOf(message));

export const useHasFailedHere = (message: Subject) =>
  useStore(failed, (ids) => ids.has(idOf(message)));

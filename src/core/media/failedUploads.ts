/**
 * Each new connection tries every file again that hasn't gone out. So one that failed before it came only
 * waits, and nobody is told of a failure that the next moment mends.
 */
import type { MessageRecord } from "@/wire/records/message";
import { createStore, useStore } from "../createStore";
import { isSocketConnected, socketState } from "../state/socket";

type Subject = Pick<MessageRecord, "conversationId" | "created">;

/** Over the connection that stands. */
const failed = createStore<ReadonlySet<string>>(new Set());

socketState.subscribe(() => {
  if (!isSocketConnected() && failed.get().size > 0) failed.set(new Set());
});

const idOf = ({ conversationId, created }: Subject) => `${conversationId}:${created}`;

export function noteFailedUpload(message: Subject): void {
  if (isSocketConnected()) failed.set(new Set(failed.get()).add(idOf(message)));
}

export const hasFailedHere = (message: Subject) => failed.get().has(idOf(message));

export const useHasFailedHere = (message: Subject) =>
  useStore(failed, (ids) => ids.has(idOf(message)));

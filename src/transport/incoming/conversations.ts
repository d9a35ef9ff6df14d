import { currentUserNumber } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { EListners } from "@/core/channels";
import { logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { chatsHeard, isSocketConnected } from "@/core/state/socket";
import { syncLoadingState } from "@/core/store";
import { dbService } from "@/db";
import { userNumbersFrom } from "@/wire/fields";
import { isRecord } from "@/wire/json";
import { momentOfArrival } from "../outgoing/untold";
import { type InitEntry, transportPorts as ports } from "../ports";

/** How long the sync screen shows the finished step. */
const STEP_LINGERS_MS = 1500;

const inTurn = createKeyedQueue();
let lastMerge = { account: "", ended: Promise.resolve() };
let nextList: Promise<unknown> = Promise.resolve();

/** A group names itself by its own id, which is its chat's. */
function entriesIn(list: readonly unknown[]): InitEntry[] {
  return list.filter(isRecord).flatMap((entry) => {
    const chatId = entry.chatId ?? entry.groupId;
    return typeof chatId === "string" ? { ...entry, chatId } : [];
  });
}

/** An account that a group doesn't want any more is told so if it has the group here, and isn't given it anew. */
async function isMine({ chatId, ...entry }: InitEntry, account: string): Promise<boolean> {
  if (!entry.admins) return userNumbersFrom(entry.chatContainIDs).includes(account);
  const concerned = [entry.users, entry.pendingRequests].flatMap(userNumbersFrom);
  if (concerned.includes(account)) return true;
  return (await dbService.getConversationsbyId(chatId, account)) !== null;
}

async function mergeEntry(entry: InitEntry, account: string, moment: number): Promise<void> {
  try {
    if (!(await isMine(entry, account))) return;
    await (entry.admins ? ports.processGroupInit : ports.processChatInit)(entry, moment);
  } catch (error) {
    logFailure("Merging a conversation", error);
  }
}

async function mergeAll(
  entries: readonly InitEntry[],
  account: string,
  moment: number,
): Promise<void> {
  for (const entry of entries) {
    if (currentUserNumber() !== account) return;
    await mergeEntry(entry, account, moment);
  }
  syncLoadingState.setConversationsDone();
  setTimeout(
    () => emitLocalEvent(EListners.syncLoadingStep, { type: "conversations" }),
    STEP_LINGERS_MS,
  );
}

/**
 * Merges the server's chats and groups into the store, one at a time and after all that came earlier.
 * `friends` come first: each partner who isn't known yet is asked for by himself. The server has `others`, too.
 */
export function processConversations(
  list: readonly unknown[],
  friends?: Promise<void>,
  others: readonly string[] = [],
): Promise<void> {
  const account = currentUserNumber();
  const moment = momentOfArrival();
  const entries = entriesIn(list);
  globalState.chatIdsFromServer = [...new Set([...entries.map(({ chatId }) => chatId), ...others])];
  const earlier = Promise.all([ports.earlierTurnsEnded(), friends]);
  const ended = inTurn(account, () => earlier.then(() => mergeAll(entries, account, moment)));
  lastMerge = { account, ended };
  return ended;
}

let endWait = (): void => {};

/** A connection stands, and its `INIT` comes with `online`, or not at all. */
export function expectConversations(online: Promise<unknown>): void {
  const list = online.catch(() => {});
  nextList = list;
  const missed = new Promise<void>((resolve) => {
    endWait = resolve;
  });
  const merged = Promise.all([online.then(earlierListsMerged), missed]);
  const note = () => nextList === list && chatsHeard.set(isSocketConnected());
  merged.then(note, () => {});
}

/** What the phone has missed has begun to come, and each message of it has its turn: one may edit what a chat shows. */
export const noteMissed = () => endWait();

/** Resolves once the chats of this connection's `INIT` are stored; while offline, of the latest. */
export async function conversationsMerged(): Promise<void> {
  await nextList;
  await earlierListsMerged();
}

/**
 * Like `conversationsMerged`, for the lists that have already come. For work in a chat's turns,
 * which the next list waits for. Nobody waits for the list of an account that has been left.
 */
export function earlierListsMerged(): Promise<void> {
  const { account, ended } = lastMerge;
  return account === currentUserNumber() ? ended : Promise.resolve();
}

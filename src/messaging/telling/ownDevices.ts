/** Tells the account's other devices what was changed on this one. No emitter rejects. */
import { currentUserNumber } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { logFailure } from "@/core/debugLog";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { commitAndTell, socketService } from "@/transport";
import { deviceHandle } from "@/wire/digest";
import { EScoketEvents, type PINLENGTH } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import type { CallLogRecord } from "@/wire/records/callLog";
import { boundedTime } from "@/wire/time";

/** The server can read it. */
export interface SettingsSyncContent {
  type: string;
  [field: string]: unknown;
}

/**
 * Call it before reading what is to be told: another account may be signed in by then, and tells nothing of this one.
 * With no other device nothing is sent, and nothing is kept for one that is linked later.
 */
export async function openTelling(): Promise<(change: SettingsSyncContent) => void> {
  const account = currentUserNumber();
  const isAlone = await dbService.isOnlyDevice(account);
  return (change) => {
    if (isAlone || account !== currentUserNumber()) return;
    const content = JSON.stringify(change);
    socketService.emitSocketEvent(EScoketEvents.SYNC_USER_SETTINGS, { content });
  };
}

/** To be called with the change's commit. */
export async function tellerOf(
  change: SettingsSyncContent,
): Promise<(choice?: { chosenAt: string }) => void> {
  const tell = await openTelling();
  return (choice) => tell({ ...change, ...choice });
}

export async function emitSyncUserSettings(change: SettingsSyncContent): Promise<void> {
  try {
    (await tellerOf(change))();
  } catch (error) {
    logFailure("Telling the other devices", error);
  }
}

/**
 * Notes when a setting was chosen, of a chat or the account. False when one chosen later is known: two
 * devices that were apart would otherwise swap their choices.
 */
export function noteIfLatestChoice(
  { type, chatId }: SettingsSyncContent,
  { chosenAt, toldAt = chosenAt }: { chosenAt: string; toldAt?: string },
  account: string,
): Promise<boolean> {
  // Every device has to note the same time.
  const time = String(boundedTime(Number(chosenAt), Number(toldAt)));
  const choice = { conversationId: textFrom(chatId), type, user: account, created: time, time };
  return dbService.noteIfLatest(choice, "setting", account);
}

/**
 * What another device has chosen is first noted, then carried out. An own choice that came between the two would be
 * undone here, and hold on the other devices. To be called with the account.
 */
export const chooseInTurn = createKeyedQueue();

/**
 * For a change to the database: a `commitAndTell` that tells the other devices, and by `tellServer`
 * the server if it has a part in the change. Rejects as `store` does.
 */
export async function commitAndSync<Result>(
  store: () => Promise<Result>,
  change: SettingsSyncContent,
  tellServer?: () => void,
): Promise<Result> {
  const account = currentUserNumber();
  const tell = await tellerOf(change);
  return chooseInTurn(account, async () => {
    // Not sooner: another device's choice may just have come, which this one replaces.
    const chosenAt = String(getUniqueMessageTime());
    const storeAndNote = () =>
      Promise.all([store(), noteIfLatestChoice(change, { chosenAt }, account)]);
    const [result] = await commitAndTell(storeAndNote, () => {
      tell({ chosenAt });
      tellServer?.();
    });
    return result;
  });
}

/** Tells the account's devices of a new one, so that each knows them all. */
export async function emitnewDeviceAdded(info: { deviceUdid: string }): Promise<void> {
  const deviceUdid = await deviceHandle(info.deviceUdid);
  await emitSyncUserSettings({ type: "newDeviceAdded", device: { ...info, deviceUdid } });
}

/** The server takes no longer lists, and a friend's phone can have left any number of calls here. */
export const MOST_CALLS = 1000;

type Times = readonly (string | number | null | undefined)[];

/** Earlier releases know a call by its time alone, and their ids have no fraction (`idOfNote`). */
export const timesOfCalls = (ids: Times): string[] =>
  ids.filter(Boolean).map((id) => String(Math.trunc(Number(id))));

function callChanges(
  type: string,
  times: Times | null | undefined,
  ids: readonly string[],
): SettingsSyncContent[] {
  const createds = timesOfCalls(times ?? []);
  const changes: SettingsSyncContent[] = [];
  for (let at = 0; at < createds.length; at += MOST_CALLS) {
    const part = [at, at + MOST_CALLS] as const;
    changes.push({ type, createds: createds.slice(...part), ids: ids.slice(...part) });
  }
  return changes;
}

function callsEmitter(type: string) {
  return async (times?: Times | null, ids: readonly string[] = []): Promise<void> => {
    for (const change of callChanges(type, times, ids)) await emitSyncUserSettings(change);
  };
}

/**
 * To be called with the commit that deletes all calls, or all of that kind, as `tellerOf` is. `calls` are those that
 * this device has. Others may have more, and go by the moment; earlier releases by the lists.
 */
export async function tellerOfDeletedCalls(
  calls: readonly CallLogRecord[],
  kind = "",
): Promise<() => void> {
  const times = calls.map(({ dateAdded }) => dateAdded);
  const ids = calls.map(({ id }) => id);
  const type = "deleteCallLogs";
  const all = { type, kind, upTo: getUniqueMessageTime(), createds: [], ids: [] };
  const tellers = await Promise.all([all, ...callChanges(type, times, ids)].map(tellerOf));
  return () => {
    for (const tell of tellers) tell();
  };
}

function valueEmitter<Value>(type: string, field: string) {
  return (value: Value): Promise<void> => emitSyncUserSettings({ type, [field]: value });
}

function recordEmitter<Data extends object>(type: string) {
  return async (data?: Data | null): Promise<void> => {
    if (!data || Object.keys(data).length === 0) return;
    await emitSyncUserSettings({ type, data: JSON.stringify({ data }) });
  };
}

export const emitCallLogsDeletedSync = callsEmitter("deleteCallLogs");
export const emitCallLogsHiddenInChatSync = callsEmitter("hideCallLogsInChat");

export const emitDecoyModeSync = valueEmitter<boolean>("decoyMode", "isDecoyPinEnabled");
export const emitTotalWipeOutSync = valueEmitter<boolean>("totalWipeout", "isReversePinEnabled");
export const emitStealthWipeOutSync = valueEmitter<boolean>("remoteWipeout", "stealthWipeout");
export const emitPurgeMessageSync = valueEmitter<string>("purgeMessage", "purgeMessage");
export const emitSelfDestructSync = valueEmitter<string>("selfDestruct", "selfDestruct");

export const emitChangePinSync = recordEmitter<{ pinStatus: PINLENGTH }>("pinChanged");
export const emitChatPrivacyUpdateSync = recordEmitter<object>("chatPrivacyUpdate");

const emitDecoyPin = recordEmitter<DecoyPinChange>("decoyPinChanged");

interface DecoyPinChange {
  pinStatus: PINLENGTH;
  /** The digest, already encrypted with the secret of the note to self. */
  changedPinHash: string;
}

export async function emitChangeDecoyPinSync(change?: DecoyPinChange | null): Promise<void> {
  if (change?.changedPinHash) await emitDecoyPin(change);
}

export interface FavoriteChange {
  chatId: string;
  /** The friend's number; for a group, the chat id again. */
  otherUser: string;
  isFavorite?: unknown;
  type: "favoriteConversation" | "favoriteFriend";
}

export function favoriteSync(change: FavoriteChange): SettingsSyncContent {
  const { chatId, otherUser, isFavorite, type } = change;
  return { isFavorite: String(Boolean(isFavorite)), chatId, otherUser, type };
}

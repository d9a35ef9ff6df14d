/** The signed-in account's own record, as held in memory. */
import { device } from "@/device";
import { type Asked, createNewestWord } from "../async/newestWord";
import { recordPorts } from "../corePorts";
import { createStore, type Readable, useStore } from "../createStore";
import { inBackground } from "../debugLog";
import { globalState } from "../globalState";
import { pinLengthFrom } from "../helpers/pinLength";
import { prefs, secrets, setEncryptedToken, TOKEN_NAMES } from "../prefs";
import { skipHoursOf } from "../state/options";
import { forgetProofs } from "../state/proofs";
import type { Answers, Corvel } from "./record";

let current: Corvel = {};
/** The merges made since each `init` that is still reading; `clear` drops them all. */
const loads = new Set<Corvel>();
let lastSave: Promise<unknown> = Promise.resolve();

/** What is known of the account's settings and since when, by the names of their fields in this record. */
export const ownSettings = createNewestWord();

const copies = createStore<Readonly<Corvel>>({});

function publish(): void {
  const { userNumber, digitPin, pinLength } = current;
  // `pinLength` is the server's word. It may mean a PIN that this phone can't check by itself.
  const known = globalState.isPinChanged ? undefined : digitPin?.length;
  // A sign-out leaves it as it is.
  if (userNumber) globalState.digitPin = pinLengthFrom(known || pinLength);
  if (userNumber && userNumber !== copies.get().userNumber) {
    globalState.disablePinDuration = 60 * skipHoursOf(userNumber);
  }
  copies.set({ ...current });
}

/** A fresh copy of the record after every change, a sign-out and a switch included. */
export const ownRecord: Readable<Readonly<Corvel>> = copies;

/** Hears as soon as the account is signed out, or another one takes its place. */
export function onAccountLeft(listener: () => void): () => void {
  const current = () => copies.get().userNumber ?? "";
  let account = current();
  return copies.subscribe(() => {
    const before = account;
    account = current();
    if (before !== "" && account !== before) listener();
  });
}

export function useOwnRecord(): Readonly<Corvel> {
  return useStore(ownRecord);
}

/** The record itself: a holder sees later merges, until `init` or `clear` replaces it. */
export function get(): Readonly<Corvel> {
  return current;
}

/**
 * What is new in the server's answer, and hasn't been set here since it was asked for. `isOutrun` says that
 * something has, so that the server has to be asked again. Unchanged settings aren't news: if they were set,
 * they would outrank the answer to a later question.
 */
export function newsIn(answers: Answers, asked: Asked): { news: Corvel; isOutrun: boolean } {
  const others = Object.entries(answers).filter(
    ([name, value]) => value !== Reflect.get(current, name),
  );
  const news = others.filter(([name]) => !ownSettings.isOutrun(name, asked));
  return { news: Object.fromEntries(news), isOutrun: news.length < others.length };
}

/** For a sign-in, whose record is the first: nothing here can be newer. */
export const begunWith = (answers: Answers) => answers as Corvel;

/** For fields that are stored already, or may wait for the next save. */
export function merge(fields: Corvel): void {
  for (const name of Object.keys(fields)) ownSettings.noteChange(name);
  for (const record of [current, ...loads]) Object.assign(record, fields);
  publish();
}

/** Merges at once. Resolves when the record and its tokens are saved, and rejects if they aren't. */
export async function set(fields: Corvel): Promise<"ok"> {
  merge(fields);
  const mirrors = TOKEN_NAMES.map((name) => {
    const token = fields[name];
    return token ? setEncryptedToken(name, token) : undefined;
  });
  const saved = recordPorts.records.addUser({ ...current });
  lastSave = Promise.allSettled([saved]);
  await Promise.all([...mirrors, saved]);
  return "ok";
}

/** The account's record holds the valid token; the two copies of it follow. */
async function repairTokenMirrors({ x_access_token: token }: Corvel): Promise<void> {
  const mirrored = secrets.x_access_token.get();
  if (!token || !mirrored) return;
  const isShared = Boolean(device.credentials.getItemsInSharedKeyChain("x_access_token"));
  if (mirrored !== token || !isShared) await setEncryptedToken("x_access_token", token);
}

export async function init(): Promise<Corvel> {
  globalState.currentUser ||= prefs.currentUser.get() || null;
  const userNumber = globalState.currentUser;
  const mergedMeanwhile: Corvel = {};
  loads.add(mergedMeanwhile);
  try {
    await lastSave;
    const row = userNumber ? await recordPorts.records.getUserByYarvoNumber(userNumber) : null;
    // A sign-out or a switch during the read must not bring the old account back.
    if (!loads.has(mergedMeanwhile) || globalState.currentUser !== userNumber) return current;
    current = { ...row, ...mergedMeanwhile };
    publish();
    inBackground("Repairing the token mirrors", repairTokenMirrors(current));
    return current;
  } finally {
    loads.delete(mergedMeanwhile);
  }
}

export function clear(): void {
  forgetProofs();
  recordPorts.records.clearVariables();
  loads.clear();
  current = {};
  publish();
}

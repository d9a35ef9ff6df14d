/**
 * The server's list of chats and groups as it was last received. Most of it is the same at the next
 * connection, so the phone names what it holds, and is sent only the rest.
 */
import { prefs } from "@/core/prefs";
import { storedPrefs } from "@/core/prefs/owners";
import { isRecord } from "@/wire/json";
import { type InitPayload, type NamedChat, readNamedChats } from "@/wire/socket/init";

/** `INIT` with the whole list. */
export interface CompleteInit {
  data: Omit<InitPayload["data"], "named"> & { named: NamedChat[] | undefined };
}

/** By digest. */
export type HeldEntries = ReadonlyMap<string, Record<string, unknown>>;

export function heldEntries(account: string): HeldEntries {
  const held = new Map<string, Record<string, unknown>>();
  for (const claim of storedPrefs.claimsOf("serverEntry")) {
    if (!claim.chat || claim.account !== account) continue;
    const { digest, entry } = prefs.serverEntry.of(claim.chat, account).get();
    if (typeof digest === "string" && isRecord(entry)) held.set(digest, entry);
  }
  return held;
}

const idOf = ({ chatId, groupId }: Record<string, unknown>) => String(chatId ?? groupId);

/** The whole list, of which the server has sent what `held` lacks. It is held for the next connection. */
export function completeInit(
  { data }: InitPayload,
  held: HeldEntries,
  account: string,
): CompleteInit {
  const left = new Set([...held.values()].map(idOf));

  function complete(given: unknown): unknown {
    // Earlier servers send all of it, without digests.
    if (!isRecord(given) || typeof given.digest !== "string") return given;
    const { digest, ...sent } = given;
    const entry = held.get(digest) ?? sent;
    const id = idOf(entry);
    left.delete(id);
    prefs.serverEntry.of(id, account).set({ digest, entry });
    return entry;
  }

  const conversations = data.conversations?.map(complete);
  const groups = data.groups?.map(complete);
  const named = data.named === undefined ? undefined : readNamedChats(data.named, account);
  for (const { chatId } of named ?? []) left.delete(chatId);
  for (const id of left) prefs.serverEntry.of(id, account).remove();
  return { data: { ...data, conversations, groups, named } };
}

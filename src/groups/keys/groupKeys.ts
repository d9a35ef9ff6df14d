/**
 * A group's key pair is the server's, which hands each member the private key sealed for him. What
 * that key agrees with the group's own public key is the key of everything that is written.
 */
import { requireCurrentUser } from "@/core/account";
import { createKeyedQueue, createSharedRuns } from "@/core/async/serial";
import { tolerate, writeLogToFile } from "@/core/debugLog";
import { secrets } from "@/core/prefs";
import { dbService } from "@/db";
import type { GroupKeyChange } from "@/messaging/engines";
import { assertSignedIn } from "@/messaging/friends/store";
import { ownPrivateKeys } from "@/messaging/keys/keyPairs";
import { CipherError, cryptoService, socketService } from "@/transport";
import { EGroupEvents } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { groupKeyReplyShape } from "@/wire/socket/groups";
import { askAsMember } from "../askingAsMember";
import { groupStanding } from "../standing";

export interface GroupKeyEntry {
  privateKey: string;
  /** The key of everything that is written in a group that isn't public. */
  sharedKey: string;
  publicKey: string;
  /** By this phone's clock. */
  updated: number;
  chatId: string;
}

const BASE64 = /^[A-Za-z\d+/]+={0,2}$/;

const inTurn = createKeyedQueue();
const asked = createSharedRuns<GroupKeyEntry | null>();

/** Empty when there is nothing to agree. */
export function generateSharedSecret(
  myPrivateKey: string,
  otherUserPublicKey: string,
): Promise<string> {
  return cryptoService.getSharedSecretKey({ myPrivateKey, otherUserPublicKey });
}

/** Rejects unless `payload` opens and gives a key. An empty one would take the place of one that works. */
export async function decryptGroupSharedKey({
  payload,
  serverSecret,
  publicKey,
}: {
  payload: string;
  serverSecret: string;
  publicKey: string;
}): Promise<{ secret: string; privateKey: string }> {
  const privateKey = await cryptoService.generateDecryptedMessage(payload, serverSecret);
  if (!privateKey || privateKey.length % 4 !== 0 || !BASE64.test(privateKey)) {
    throw new CipherError("The group's key doesn't open");
  }
  const secret = await generateSharedSecret(privateKey, publicKey);
  if (!secret) throw new CipherError("The group's key agrees with nothing");
  return { secret, privateKey };
}

/** Stores a group's key. One that it has had before isn't listed twice among the earlier ones. */
export async function processGroupKeyData(
  privateKey: string,
  sharedKey: string,
  { groupId, publicKey }: Pick<GroupKeyChange, "groupId" | "publicKey">,
  account = requireCurrentUser(),
): Promise<GroupKeyEntry> {
  const keys = { privateKey, publicKey, sharedKey };
  const earlier = await dbService.getKeysByGroupId(groupId, account);
  if (!earlier.some((known) => known.sharedKey === sharedKey)) {
    await dbService.addGroupKeyToDb(groupId, keys, account);
  }
  const entry = { ...keys, updated: Date.now(), chatId: groupId };
  await secrets.groupKeys.of(groupId, account).save({ ...entry });
  await dbService.updateGroupKeys(groupId, keys, account);
  return entry;
}

/** Resolves with nothing when the data doesn't open, and the group then keeps the key that it has. */
export async function createGroupKey(
  data: GroupKeyChange,
  account = requireCurrentUser(),
): Promise<GroupKeyEntry | undefined> {
  const { groupId, key: payload, publicKey, sPublicKey } = data;
  return inTurn(`${account}:${groupId}`, async () => {
    for (const mine of await ownPrivateKeys(account)) {
      const serverSecret = await generateSharedSecret(mine, sPublicKey);
      const opened = await decryptGroupSharedKey({ payload, serverSecret, publicKey }).catch(
        (error: unknown) => {
          if (error instanceof CipherError) return null;
          throw error;
        },
      );
      if (opened) return processGroupKeyData(opened.privateKey, opened.secret, data, account);
    }
    writeLogToFile(`The key of group ${groupId} doesn't open`);
    return undefined;
  });
}

/**
 * Asks the server for the group's key, which it seals for the account's newest pair. Null when the
 * account isn't in the group. Rejects when the server can't say.
 */
export function fetchGroupKey(groupId: string, account: string): Promise<GroupKeyEntry | null> {
  return asked(`${account}:${groupId}`, async () => {
    assertSignedIn(account);
    const question = { userNumber: account, groupId };
    const event = EGroupEvents.GROUP_KEY_CHANGE_BY_ID;
    const answer = await askAsMember(event, question, groupKeyReplyShape);
    return (answer && (await createGroupKey(answer.data, account))) ?? null;
  });
}

/** The key under which this account writes. Empty while it has none. */
export async function getGroupKey(
  groupId: string,
  account = requireCurrentUser(),
): Promise<string> {
  const entry = secrets.groupKeys.of(groupId, account).get();
  return (
    textFrom(entry.sharedKey) ||
    ((await dbService.getConversationsbyId(groupId, account))?.sharedKey ?? "")
  );
}

/** Every key that the group has had, the present one first. */
export async function getAllGroupKeys(groupId: string, account: string): Promise<string[]> {
  const [current, earlier] = await Promise.all([
    getGroupKey(groupId, account),
    dbService.getKeysByGroupId(groupId, account),
  ]);
  return [...new Set([current, ...earlier.map(({ sharedKey }) => sharedKey)])].filter(Boolean);
}

/** Somebody who is out of a group needs no key of it, and none that is still being opened either. */
export async function forgetGroupKeys(groupId: string, account: string): Promise<void> {
  await inTurn(`${account}:${groupId}`, async () => {
    await secrets.groupKeys.of(groupId, account).erase();
    await dbService.removeGroupKeys(groupId, account);
  });
}

/**
 * Whoever is in a group has its key, and whoever is out of it has none. Somebody who is leaving keeps it for what of his
 * is still going out.
 */
export async function settleGroupKey(groupId: string, account: string): Promise<void> {
  const read = () => dbService.getConversationsbyId(groupId, account);
  const group = await read();
  const lacksKey = group?.sharedKey === "" && !group.isPublicGroup;
  if (lacksKey && group.chatContainIDs.includes(account)) {
    await tolerate("Fetching a group's key", fetchGroupKey(groupId, account));
  }
  // He may have gone while it came.
  const now = await read();
  if (!now?.sharedKey || groupStanding(now, account) !== "left") return;
  if (!(await dbService.isLeavingGroup(groupId, account))) await forgetGroupKeys(groupId, account);
}

/** Tells the server that the account has a new pair, so that it seals every group's key anew. */
export function emitGroupChangeAllkey(): void {
  const userNumber = requireCurrentUser();
  socketService.emitSocketEvent(EGroupEvents.ALL_GROUPS_KEY_CHANGEDV3, { userNumber });
}

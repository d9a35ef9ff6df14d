/** The new device's half of a link. */
import * as z from "zod/mini";
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import type { Corvel } from "@/core/corvel";
import { emitLocalEvent } from "@/core/events";
import { noteNewcomer } from "@/core/knownAccounts";
import { prefs, secrets } from "@/core/prefs";
import { dbService } from "@/db";
import type { WaitingNote } from "@/db/conversations/protections";
import type { LinkedChat } from "@/db/restore/linked";
import { device, type KeyPair } from "@/device";
import { setUserKeys } from "@/messaging/keys/keyPairs";
import { eraseInTurn, erasuresEnded } from "@/services/retention/selfDestruct";
import { forgetGuesses } from "@/services/security/guesses";
import { removeAccount } from "@/services/session/removeAccount";
import { switchUserWithoutKeyChange } from "@/services/session/switchAccount";
import { deviceHandle } from "@/wire/digest";
import { ExpectedError } from "@/wire/expected";
import { isRecord, parseJson } from "@/wire/json";
import { isUserNumber } from "@/wire/numbers";
import { checked } from "@/wire/socket/shapes";
import { LinkError } from "./pairing";
import { END, LARGEST_MESSAGE, type LinkTable, TABLES } from "./slices";

const DEFAULT_TABLE_COUNT = 6;

/** The texts whose chats make one commit. The engine answers nobody else meanwhile. */
const LOT_LENGTH = 16 * LARGEST_MESSAGE;

/** A row is taken as it is: a copy of each row of a long history would cost more than all else. */
const row = z.custom<Readonly<Record<string, unknown>>>(isRecord);

const changeNote = z.object({
  messageId: z.string(),
  author: z.string(),
  erasedAt: z.number(),
});

const waitingNote = z.extend(changeNote, { chatId: z.string() });

const messageShape = z.discriminatedUnion("type", [
  z.object({
    type: z.literal("metadata"),
    data: z.object({
      conversationsCount: z.number(),
      /** Earlier releases don't tell what was chosen for chats that have no row. */
      waiting: z.optional(z.array(waitingNote)),
    }),
  }),
  z.object({ type: z.literal("table_count"), data: z.optional(z.number()) }),
  z.object({ type: z.literal("completed") }),
  z.object({ type: z.literal("End") }),
  z.object({ type: z.literal("db_transfer"), tableName: z.enum(TABLES), data: z.string() }),
  z.object({
    type: z.literal("conversation_object"),
    data: z.object({
      conversation: row,
      messages: z.array(row),
      groupKeys: z.optional(z.array(row)),
      changes: z.optional(z.array(changeNote)),
    }),
  }),
]);

const tableShape = z.object({ data: z.array(row) });
const numbered = z.looseObject({ userNumber: z.string().check(z.refine(isUserNumber)) });
const deviceRow = z.looseObject({ deviceUdid: z.string() });

/** What the new device is to do after a message. */
export type Reception = "ignored" | "more" | "waiting" | "completed" | "cancelled";

/**
 * Whoever holds a device that has the account already could send it a record of his own making, with a PIN that
 * he knows. Only the account's phone has its private key.
 */
function refuseOtherKeys(stored: Corvel | null, sent: Corvel | undefined): void {
  const isSame = stored?.publicKey === sent?.publicKey && stored?.privateKey === sent?.privateKey;
  if (!isSame || !stored?.privateKey) throw new LinkError("other_keys");
}

/**
 * Takes in an account while it arrives. Until the server has let it in, `discard` or the next start takes it off
 * again, unless it was here before. Nothing of such a one is written before its keys have come, and are the same.
 */
export function createIntake(account: string) {
  const texts = new Map<LinkTable, string[]>();
  const tables = new Map<LinkTable, z.output<typeof row>[]>();
  const waiting: LinkedChat[] = [];
  let notes: readonly WaitingNote[] = [];
  let waitingLength = 0;
  const removalOwed = prefs.REMOVAL_OWED.of(account);
  let isNew = false;
  let isGivenUp = false;
  let expectedChats = 0;
  let expectedTables = DEFAULT_TABLE_COUNT;
  let completed = 0;
  let takeUser: (user?: Corvel) => void = () => {};
  const userSent = new Promise<Corvel | undefined>((resolve) => {
    takeUser = resolve;
  });
  let storing = erasuresEnded(account).then(async () => {
    // A read that fails rejects: an account that only seemed to be new would be taken off the phone.
    isNew = !(await dbService.getStoredAccounts()).includes(account);
    if (isNew) {
      noteNewcomer(account);
      return removalOwed.save(true);
    }
    refuseOtherKeys(await dbService.getUserByYarvoNumber(account), await userSent);
  });
  storing.catch(() => {});

  function report(reached: number): void {
    completed = reached;
    emitLocalEvent(EListners.syncProgress, { completed, total: expectedChats + expectedTables });
  }

  function storeWaiting(): void {
    const chats = waiting.splice(0);
    waitingLength = 0;
    storing = storing.then(async () => {
      if (!isGivenUp) await dbService.addLinkedChats(account, chats);
    });
    // A failure is told by the step that waits for `storing` at the end.
    storing.catch(() => {});
  }

  function finishTable(tableName: LinkTable): void {
    const text = (texts.get(tableName) ?? []).join("");
    texts.delete(tableName);
    if (text) {
      const table = checked(tableShape, parseJson(text));
      if (!table) throw new ExpectedError(`The table ${tableName} arrived damaged`);
      tables.set(tableName, table.data);
      if (tableName === "user") takeUser(table.data[0]);
    }
    report(completed + 1);
  }

  const rowsOf = (name: LinkTable) => tables.get(name) ?? [];

  /** The chats of a phone that sends them as tables. */
  function chatsInTables(): LinkedChat[] {
    return rowsOf("conversations").map((conversation) => ({
      conversation,
      messages: rowsOf("messages").filter((it) => it.conversationId === conversation.chatId),
      groupKeys: rowsOf("groupKeys").filter((it) => it.chatId === conversation.chatId),
    }));
  }

  async function storeRest(linkKeys: KeyPair): Promise<Corvel> {
    // Not to be asked for the PIN for a while is a choice made for the phone, not for this device.
    const user: Corvel = { ...rowsOf("user")[0], pinDisabled: false };
    const { userNumber, publicKey, privateKey } = user;
    if (userNumber !== account || !publicKey || !privateKey) {
      throw new ExpectedError("The account hasn't arrived");
    }
    await storing;
    waiting.push(...chatsInTables());
    storeWaiting();
    await storing;
    await dbService.addWaitingNotes(account, notes);
    const friends = rowsOf("friends").flatMap((it) => checked(numbered, it) ?? []);
    await dbService.addLinkedFriends(account, friends);
    const { uniqueId } = device.info;
    const ownHandle = await deviceHandle(uniqueId);
    for (const given of rowsOf("userDevices")) {
      const known = checked(deviceRow, given);
      if (!known) continue;
      const deviceUdid = known.deviceUdid === ownHandle ? uniqueId : known.deviceUdid;
      await dbService.addOrUpdateUserDevice({ ...known, deviceUdid, isPrimary: false }, account);
    }
    await dbService.addUser(user);
    await setUserKeys({ userNumber: account, publicKey, privateKey });
    // A sign-in that was given up here has left a pair that the account is never to have.
    await secrets.pendingKeypair.of(account).remove();
    await secrets.devicePrivateKey.of(account).save(linkKeys);
    await prefs.IS_LINKED_DEVICE.of(account).save(true);
    return user;
  }

  return {
    /** Throws when something arrives damaged. */
    take(text: string): Reception {
      const message = checked(messageShape, parseJson(text));
      if (!message) return "ignored";
      switch (message.type) {
        case "metadata":
          expectedChats = message.data.conversationsCount;
          notes = message.data.waiting ?? [];
          report(0);
          return "waiting";
        case "conversation_object":
          waiting.push({ groupKeys: [], ...message.data });
          waitingLength += text.length;
          if (waitingLength >= LOT_LENGTH) storeWaiting();
          report(Math.min(completed + 1, expectedChats));
          return "waiting";
        case "table_count":
          expectedTables = message.data ?? DEFAULT_TABLE_COUNT;
          report(expectedChats);
          return "waiting";
        case "db_transfer": {
          const { tableName, data } = message;
          if (data === END) finishTable(tableName);
          else texts.set(tableName, [...(texts.get(tableName) ?? []), data]);
          return "more";
        }
        case "End":
          return "cancelled";
        default:
          return "completed";
      }
    },

    /** Makes the account that has come the one of this device. */
    async adopt(linkKeys: KeyPair): Promise<void> {
      takeUser();
      const user = await storeRest(linkKeys);
      // The picture tour is for newcomers.
      prefs.WHAT_NEW_22_MODAL.set(true);
      // The friends came with their colours. Without this, the chat list would give them new ones.
      prefs.RESET_COLORS_V25.set(true);
      // Chats that were here before have missed what was erased since.
      if (!isNew) prefs.isFirstTimeLogin.of(account).set(true);
      // How the account protects itself has come with the chats, so nobody need tell it once more.
      else prefs.areProtectionsTold.of(account).set(true);
      // The phone has asked for the PIN. Its owner needn't wait here for what somebody else has guessed before.
      await forgetGuesses(account, "pin");
      await switchUserWithoutKeyChange(user);
      if (currentUserNumber() !== account) throw new ExpectedError("The server didn't let us in");
      emitLocalEvent(EListners.openSecurityPin);
      removalOwed.remove();
      await device.settings.flush();
    },

    /** Whoever signs in to the account, or links it once more, waits until it is off this device. */
    discard(): void {
      takeUser();
      isGivenUp = true;
      void eraseInTurn("Taking a half-linked account off", async () => {
        await storing.catch(() => {});
        if (isNew) await removeAccount(account);
      });
    },
  };
}

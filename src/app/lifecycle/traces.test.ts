/*
 * Plays whole phones against a test server to prove that erasing an account leaves no trace of the
 * people it wrote with. Ada's phone is filled by ordinary use and by planted rows and settings,
 * one of several erasures runs, and then settings, credentials, tables, files and raw database
 * pages are searched for telling words. Further tests cover what is still told to others
 * afterwards, erasures cut short by a kill, and the reverse PIN, which empties the chats but keeps
 * the account.
 */
import { filesHolding } from "@testing/databasePages";
import { makeCurrent } from "@testing/phones/accounts";
import { allTold, caughtUp, chatOf, eventually, say, textsOf } from "@testing/phones/chatting";
import { befriend, openServer } from "@testing/phones/messenger";
import {
  enter,
  load as loadGuarded,
  openGuardedWith,
  REVERSE_PIN,
  switchOnReversePin,
} from "@testing/phones/security";
import { expect, test } from "vitest";
import type { Declaration } from "@/core/prefs/declare";
import { createChatID } from "@/wire/chatId";
import { ESSBlockMode } from "@/wire/enums";
import { toCallLog } from "@/wire/records/callLog";

/**
 * In seconds: 7 days of 86,400 seconds each.
 */
const WEEK = 604_800;
const NAME = "Benedict";
const PHOTO = "his face";
/** They hold times, or what the server has thought up. */
const ID_COLUMNS = ["id", "created", "messageId"];

/**
 * The modules are merged into one object, which becomes part of each phone. A test can thus call
 * an app function directly on the phone it is meant for. Where two modules export the same name,
 * the later one wins.
 */
async function load() {
  return {
    ...(await loadGuarded()),
    ...(await import("@/services/session/deviceChange")),
    ...(await import("@/core/prefs/owners")),
    ...(await import("@/core/prefs/backupPrefs")),
    ...(await import("@/core/prefs")),
    ...(await import("@/db/schema/catalogue")),
    ...(await import("@/db/engine/execute")),
    ...(await import("@/db/engine/password")),
    ...(await import("@/messaging/control/chats/erasing")),
    ...(await import("@/messaging/control/ownDevices/accounts")),
    ...(await import("@/messaging/send/edit")),
    ...(await import("@/services/callLogs/deletion")),
    ...(await import("@/services/session/removeAccount")),
    ...(await import("@/services/session/owedRemovals")),
    ...(await import("@/services/wallpapers/choice")),
    ...(await import("@/services/wallpapers/descriptor")),
    ...(await import("@/services/wallpapers/photos")),
  };
}

/**
 * Ada is a friend of both, so one chat can be erased for everyone while the other goes on.
 */
async function openPhones() {
  const server = await openServer();
  const ada = await openGuardedWith(server, load);
  const ben = await openGuardedWith(server, load, NAME);
  const cleo = await openGuardedWith(server, load, "Cleo");
  await befriend(ada, ben);
  await befriend(ada, cleo);
  return { server, ada, ben, cleo };
}

type Phones = Awaited<ReturnType<typeof openPhones>>;
type Phone = Phones["ada"];

/** A row in every table, and a value in every preference and secret, that an account's people are named in. */
async function nameEverywhere(phone: Phone, friend: string): Promise<void> {
  const { device, userNumber: account, tableNames, tableOf } = phone;
  const chat = createChatID(account, friend);
  const words = `${NAME} ${friend} ${chat}`;
  for (const table of tableNames) {
    const { columns, owner, erased } = tableOf(table);
    // Filled are tables with an owner column and no erasure rule of their own, and those whose
    // rule reaches further than the account. A table with neither, or with a rule for "account"
    // alone, is passed over.
    if (!(owner && !erased) && !Object.keys(erased ?? {}).some((reach) => reach !== "account")) {
      continue;
    }
    // Text columns get the name, the number and the chat ID, so a row that survives is found by
    // whichever word is searched for. Columns of other types get 0.
    const values: Record<string, string | number> = {};
    for (const [column, definition] of Object.entries(columns)) {
      // The database hands out these keys itself.
      if (definition.includes("PRIMARY KEY")) continue;
      const text = ID_COLUMNS.includes(column) ? "1700000000000" : words;
      values[column] = definition.startsWith("TEXT") ? text : 0;
    }
    // Has to follow the loop, which may have put the words into this column too. The row would
    // then belong to no account, and an erasure by account would miss it.
    if (owner) values[owner] = account;
    await phone.insertRow(table, values);
  }

  // Turns a declared key into a real one: "{friend}" in it becomes Ben's number and "{chat}" the
  // chat's ID. Each placeholder is replaced once, at its first place in the key.
  const fill = ({ key }: Declaration) =>
    Object.entries({ account, friend, chat }).reduce(
      (filled, [part, value]) => filled.replace(`{${part}}`, value),
      key,
    );
  // Whatever belongs to the device or to the account alone is not filled in, since its key names
  // no friend.
  const isAboutPeople = ({ owner }: Declaration) => owner !== "device" && owner !== "account";
  for (const declared of Object.values<Declaration>({ ...phone.prefs, ...phone.backupPrefs })) {
    if (isAboutPeople(declared)) device.settings.setSetting(fill(declared), words);
  }
  for (const declared of Object.values<Declaration>({ ...phone.secrets, ...phone.backupSecrets })) {
    if (!isAboutPeople(declared)) continue;
    await device.credentials.setInternetCredentialsForServer(fill(declared), words);
  }
}

/** What the app itself stores of a friend in some weeks of use, ending without a line. */
async function live({ server, ada, ben, cleo }: Phones): Promise<void> {
  const chatId = chatOf(ada, ben);
  const { device, userNumber, dbService } = ada;
  const text = await say(ada, ben, "Where is Benedict?");
  await say(ben, ada, "Benedict is here");
  // Both messages must have arrived before the next steps, or the chat would be stored only in
  // part.
  await eventually(() => textsOf(ada, ben)).toHaveLength(2);
  await say(ada, cleo, "hello");
  await dbService.addCallLog({ id: "call", from: ben.userNumber, receiver: userNumber });

  // The same picture is kept twice, once for this chat and once for all chats, so an erasure has
  // to clear both.
  const photo = await ada.keepPhoto(new Blob([PHOTO]), chatId);
  const looks = { wallpaper: ada.photoWallpaper(photo), colors: "ocean" };
  await ada.saveForChat(chatId, looks);
  const shared = await ada.keepPhoto(new Blob([PHOTO]), "");
  await ada.saveForAllChats({ ...looks, wallpaper: ada.photoWallpaper(shared) });

  const lists = { excludedNumbers: [], specificNumbers: [ben.userNumber] };
  await dbService.saveSsBlockGlobalSetting({ mode: ESSBlockMode.SPECIFIC_CONTACT, ...lists });
  await dbService.saveBlockUponSsNumbers([ben.userNumber]);
  ada.prefs.draft.of(chatId, userNumber).set({ value: "Dear Benedict" });
  const push = { chatId, title: NAME, to: userNumber, pushToken: "CHAT_1" };
  device.settings.setSetting("clickedNotificationData", JSON.stringify({ [chatId]: push }));
  device.settings.setSetting("onNotificationOpenedApp", JSON.stringify({ data: push }));
  const backups = `${device.files.folders.documents}/yarvobackup`;
  await device.files.write(`${backups}/${userNumber}_trail.jsonl`, `deleted in ${chatId}`);

  // All that was said so far is delivered before the line goes. Only the edit and the erasure of
  // Cleo's chat, made offline below, are then still waiting to be told.
  await caughtUp(server, ada);
  await ada.goOffline();
  await ada.addEditMessage(text, "Where is he?");
  await ada.eraseChatForEveryone(chatOf(ada, cleo));
}

/**
 * Walks the folder and its subfolders. The path is put in front of the content, so a number in a
 * file name counts as a trace as well.
 */
async function* textFiles(phone: Phone, folder: string): AsyncGenerator<[string, string]> {
  for (const { path, isDirectory } of await phone.device.files.list(folder)) {
    if (isDirectory) yield* textFiles(phone, path);
    else yield [path, path + (await phone.device.files.readText(path))];
  }
}

/** Where somebody with the phone and all its keys finds any of the words. */
async function placesOf(phone: Phone, words: readonly string[]): Promise<string[]> {
  const { device } = phone;
  const places: [string, string][] = [
    ...Object.entries(device.settings.getMultipleSettings([])),
    ...Object.entries(device.credentials.getMultipleInternetCredentials()),
  ].map(([key, value]) => [key, `${key} ${value}`]);
  for (const table of phone.tableNames) {
    const rows = await phone.readRows(`SELECT * FROM ${table}`);
    for (const row of rows) places.push([`the table ${table}`, JSON.stringify(row)]);
  }
  for (const folder of Object.values(device.files.folders)) {
    for await (const file of textFiles(phone, folder)) places.push(file);
  }
  const found = places.filter(([, content]) => words.some((word) => content.includes(word)));
  // Words of a deleted row can linger in the database's files after queries have stopped returning
  // it. The files are therefore searched too, with a key hashed from the database password.
  const key = await device.ciphers.createHash(await phone.getAndUpdateDBPassword());
  const pages = words.flatMap((word) => filesHolding(device, key, word));
  // A place that holds several of the words is listed once, and sorting keeps the result the same
  // from run to run.
  return [...new Set([...found.map(([place]) => place), ...pages])].sort();
}

/**
 * Every way to erase an account, each run by the test below and by the one with kills. That one
 * also goes by the names: "signed in" and "removal" set when the kill comes, and "order" adds a
 * check that nobody is still signed in.
 */
const ERASURES: Record<string, (ada: Phone) => Promise<unknown>> = {
  "its self-destruct": (ada) => ada.applySelfDestruct(WEEK, ada.userNumber),
  "its self-destruct while nobody is signed in": async (ada) => {
    await ada.signoutProcess();
    await ada.applySelfDestruct(WEEK, ada.userNumber);
  },
  "a wipe ordered from another device": (ada) =>
    ada.handleDeviceChange({ clearData: true, to: ada.userNumber, udid: "another" }),
  "the same order in a push": (ada) =>
    ada.processDeviceChanged({ isDeleteData: true, to: ada.userNumber, udid: "another" }),
  "a sign-out that erases": (ada) =>
    ada.signoutProcess({ account: ada.userNumber, isDeleteData: true }),
  "its removal from the list": async (ada) => {
    await ada.signoutProcess();
    await ada.removeAccount(ada.userNumber);
  },
};

/** Ada's phone after some use, and everything by which her friend is known on it. */
async function usedPhone() {
  const phones = await openPhones();
  const { ada, ben } = phones;
  await live(phones);
  await nameEverywhere(ada, ben.userNumber);
  return { ada, traces: [NAME, ben.userNumber, PHOTO] };
}

test.each(Object.entries(ERASURES))(
  "after %s nothing on the phone names whom the account wrote with, or shows them",
  async (_, erase) => {
    const { ada, traces } = await usedPhone();
    // Shows that the search does find traces beforehand. Without this, an empty result after the
    // erasure would prove nothing.
    expect(await placesOf(ada, traces)).toContain("the table friends");
    await erase(ada);
    await eventually(() => placesOf(ada, traces)).toEqual([]);
  },
);

test("of what had yet to be told, friends and the server hear after a self-destruct only what was erased", async () => {
  const phones = await openPhones();
  const { server, ada, ben, cleo } = phones;
  const { calls } = server.store;
  const parties = { caller: ben.userNumber, receiver: ada.userNumber };
  const names = { callerName: "Ben", receiverName: "Ada" };
  const call = { ...parties, ...names, pushId: "", isAudioCall: true, status: "missed" } as const;
  // The call is put on the server before Ada goes offline in `live`, so its deletion further down
  // has something to remove.
  const id = calls.add(call);
  await live(phones);
  const entry = toCallLog({ id, from: ben.userNumber, receiver: ada.userNumber });
  // Ada is offline by now, so this deletion joins the edit and the erased chat among the things
  // still to be told.
  await ada.deleteCalls([{ ...entry, logId: "" }]);
  await ada.applySelfDestruct(WEEK, ada.userNumber);

  ada.line.restore();
  await ada.apiService.setAPIInstance();
  await makeCurrent(ada, ada);
  await ada.goOnline();
  // The erasure of Cleo's chat was still owed, and reaches her although Ada's account has been
  // wiped in between.
  await eventually(() => textsOf(cleo, ada)).toEqual([]);
  // Ada must have nothing left to send before the next check. Otherwise Ben might keep the old
  // text merely because the edit was still on its way.
  await allTold(ada);
  expect(await textsOf(ben, ada)).toContain("Where is Benedict?");
  expect(calls.find(ada.userNumber, id)).toBeNull();
});

test.each([
  ["", false],
  [" on a full phone", true],
])(
  "a wipe%s is finished by the next start, wherever a kill has cut it short",
  async (_, isFull) => {
    // One used phone serves all the rounds, and each begins with a restart of it.
    const { ada, traces } = await usedPhone();
    const left: [string, number, string[]][] = [];
    for (const [name, erase] of Object.entries(ERASURES)) {
      // How often each has asked the database by then. The last two sign out first, which erases nothing yet.
      for (const requests of /signed in|removal/.test(name) ? [25] : [2, 12, 40]) {
        const phone = await ada.restart();
        if (isFull) phone.device.setDiskFull(true, { sparesDatabase: true });
        phone.device.killAfter(requests);
        // The kill can make the erasure fail halfway, which is what this round wants, so the error
        // is dropped.
        await erase(phone).catch(() => {});
        const next = await phone.restart();
        // There is room again before the next start takes up what is owed.
        next.device.setDiskFull(false);
        await next.finishOwedRemovals();
        await next.eraseBeforeShowing();
        const places = await placesOf(next, traces);
        // Nobody is to find the keys of an account that has moved.
        if (name.includes("order") && next.globalState.currentUser) places.push("the account");
        if (places.length > 0) left.push([name, requests, places]);
      }
    }
    // Failures are gathered so that one run shows them all, each with the erasure, the number of
    // requests before the kill and the places found, such as "a sign-out that erases", 12, "the
    // table friends".
    expect(left).toEqual([]);
  },
);

test("after a reverse PIN no chat is left on the phone, nor anything that was said or shown in one", async () => {
  const phones = await openPhones();
  const { ada, ben } = phones;
  await switchOnReversePin(ada);
  // The same is chosen in `live`, and stays.
  await ada.dbService.saveBlockUponSsNumbers([ben.userNumber]);
  const staying = async () => ({
    friends: await ada.readRows("SELECT * FROM friends"),
    user: await ada.readRows("SELECT * FROM user"),
  });
  // Taken after the friendships and the block but before any message, so a row that changed
  // through chatting would differ from it.
  const before = await staying();
  await live(phones);
  await enter(ada, REVERSE_PIN);
  // The friends stay, so their names and numbers may still be found. Searched for are only the
  // chat's ID and words that were sent or drafted.
  expect(await placesOf(ada, [chatOf(ada, ben), "Where is", "Dear Benedict"])).toEqual([]);
  // A number or a time would tell of a chat, too.
  expect(await staying()).toEqual(before);
});

/*
 * Runs the loading of the app's data on a test phone against a test server, then looks at what has
 * reached the preferences, the database, the files and the screen. The options given to
 * adaOnServer decide what the server answers, and going offline makes its requests fail. The
 * welcome tests rely on the mark that initAppMetaData(true) leaves for the account until an answer
 * settles it.
 */
import { eventually } from "@testing/phones/chatting";
import { adaOnServer } from "@testing/phones/services";
import { expect, test } from "vitest";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { APP_BUILD } from "@/wire/version";

test("after a registration the server's settings are kept and the welcome waits unread", async () => {
  const translateUrl = "http://127.0.0.1:9/translate";
  const { ada } = await adaOnServer({ supportEmail: "help@example.org", translateUrl });
  // The first settings that arrive empty the stickers directory once, which this file has to show.
  const leftOver = `${ada.globalState.stickersDirectory}/old.png`;
  await ada.device.files.write(leftOver, "x");
  await ada.commonService.initAppMetaData(true);

  const { getSetting } = ada.prefService;
  expect(getSetting("YARVO_APP_VERSION_ANDROID")).toBe(APP_BUILD);
  expect(getSetting("SPECIAL_YARVO_NUMBERS")).toContain(OFFICIAL_NUMBERS.marketing);
  const told = ["SUPPORT_EMAIL", "HAS_TUTORIALS", "HAS_TRANSLATOR"].map(getSetting);
  // The flags are kept as booleans but read here as text. HAS_TUTORIALS is false unless the server
  // sends exactly "true".
  expect(told).toEqual(["help@example.org", "false", "true"]);
  expect(ada.globalState.securityQuestions).not.toEqual([]);
  expect(ada.moves).toEqual([]);
  // The stickers are reset in the background, so the file may outlast initAppMetaData for a
  // moment.
  await eventually(() => ada.device.files.exists(leftOver)).toBe(false);

  const chatId = ada.commonService.createChatID(OFFICIAL_NUMBERS.marketing);
  expect(await ada.dbService.getConversations()).toMatchObject([{ chatId }]);
  expect(await ada.dbService.getConversationsCountbyId(chatId)).toBe(1);
  expect(ada.dbService.getChatCountInPreferences(chatId)).toBe(1);
  // The list draws its sender's name at once, and he is nobody's friend for that.
  const sender = ada.dbService.getFriendInPreferences(OFFICIAL_NUMBERS.marketing);
  expect(sender).toMatchObject({ userName: "YarvoTeams", userAlias: "YarvoTeams" });
  expect(await ada.dbService.getFriendsCount(ada.globalState.currentUser ?? "")).toBe(0);

  // Without a line the call must still resolve, and the settings stored before must survive it.
  await ada.goOffline();
  await ada.commonService.initAppMetaData();
  expect(getSetting("YARVO_APP_VERSION_ANDROID")).toBe(APP_BUILD);
});

test("a welcome for which the line was too bad comes later, and once", async () => {
  const { ada } = await adaOnServer();
  await ada.goOffline();
  await ada.commonService.initAppMetaData(true);
  await ada.goOnline();
  const { initAppMetaData } = ada.commonService;
  // Neither call asks for a welcome; the mark from the offline attempt does. Whichever answer
  // comes first removes the mark before it starts writing, so the other finds nothing owed.
  await Promise.all([initAppMetaData(), initAppMetaData()]);
  const chatId = ada.commonService.createChatID(OFFICIAL_NUMBERS.marketing);
  expect(ada.dbService.getChatCountInPreferences(chatId)).toBe(1);
});

test("the welcome doesn't bury news that came first", async () => {
  const { ada } = await adaOnServer();
  const chatId = ada.commonService.createChatID(OFFICIAL_NUMBERS.marketing);
  // The news is a second old. The welcome is therefore dated one millisecond before it instead of
  // now, and the news stays the last message while both count as unread.
  const time = String(Date.now() - 1000);
  const news = { created: time, time, type: "text", user: OFFICIAL_NUMBERS.marketing };
  await ada.dbService.addMessage({ ...news, conversationId: chatId, content: "Groups have grown" });
  await ada.commonService.initAppMetaData(true);
  expect(ada.dbService.getLastMessageForChatInPreferences(chatId)).toMatchObject(news);
  expect(ada.dbService.getChatCountInPreferences(chatId)).toBe(2);
});

test("a coming maintenance is announced once", async () => {
  // The half hour keeps the count at 26 full hours while the test runs. The 90 minutes are split
  // into "01" and "30".
  const startsAt = Date.now() + 26.5 * 3_600_000;
  const { ada } = await adaOnServer({ maintenance: { startsAt, minutes: 90 } });
  await ada.commonService.getMaintenanceStatus();
  await ada.commonService.getMaintenanceStatus();
  const mntData = { hours: "26", mntHowLongHours: "01", mntHowLongMinutes: "30" };
  expect(ada.modals).toMatchObject([{ modalName: "MaintenanceModal", props: { mntData } }]);
});

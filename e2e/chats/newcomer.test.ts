import { setTimeout as delay } from "node:timers/promises";
import { openChatter } from "@testing/phones/chatting";
import { expect, test } from "vitest";
import { DOUBLE_TAP_MS } from "@/ui/kit/gestures/doubleTap";
import type { Phone } from "../harness";
import { frontScreen, unlock } from "../steps/accounts";
import { leaveChat, messageRows, openChat } from "../steps/chats";
import { addFriend, openFriends } from "../steps/friends";
import { createGroup, groupFooter, openGroupDetails } from "../steps/groups";
import { attach, fixture, sendFrom } from "../steps/picking";

const PHOTO = fixture("sideways.jpg");

const modal = (phone: Phone, name: string) => phone.page.getByTestId(`modal_${name}`);
const home = (phone: Phone) => frontScreen(phone, "messages");

test("a newcomer's first steps, first photos, and the card of a first group lead on", async () => {
  const { world, ada, ben } = await openFriends({ ben: { theme: "light" } });
  const card = (name: string) => home(ada).getByRole("listitem").getByRole("button", { name });
  for (const [name, landing] of [
    ["Add contact", modal(ada, "AddFriendOptions")],
    ["Choose a theme", frontScreen(ada, "SelectWallpaper")],
    ["Login ID", frontScreen(ada, "RecoverLoginIDScreen")],
    ["Privacy settings", frontScreen(ada, "allowCallsModal")],
    ["Choose an avatar", frontScreen(ada, "editProfile")],
    ["Set a password", frontScreen(ada, "changePassword")],
    ["New group", modal(ada, "CreateGroupModal")],
  ] as const) {
    await card(name).first().click();
    await landing.waitFor();
    // The avatars lie over a page of their own. Once too often, the key leads to another tab.
    const leave = () => ada.page.keyboard.press("Escape").then(() => landing.count());
    await expect.poll(leave, { interval: 500 }).toBe(0);
    await ada.page.getByTestId("tab_messages").click();
  }
  await card("Hide “Login ID”").click();
  await card("Login ID").waitFor({ state: "detached" });
  await ada.restart();
  await unlock(ada);
  await card("Set a password").first().waitFor();
  expect(await card("Login ID").count()).toBe(0);

  // What is chosen in a preview goes with its photo.
  await openChat(ada, "Ben");
  await openChat(ben, "Ada");

  await attach(ada, "Photos", PHOTO);
  const preview = modal(ada, "ChatImageModal");
  const caption = preview.getByRole("textbox", { name: "Add a caption" });
  const viewOnce = preview.getByRole("button", { name: "View once" });
  await caption.fill("Only for you");
  await viewOnce.click();
  await modal(ada, "ViewOnceInfoModal").getByRole("button", { name: "Done" }).click();
  // It has no caption, but a slip costs nobody his words.
  expect(await caption.inputValue()).toBe("");
  await delay(DOUBLE_TAP_MS);
  await viewOnce.click();
  await expect.poll(() => caption.inputValue()).toBe("Only for you");
  await delay(DOUBLE_TAP_MS);
  await viewOnce.click();
  await sendFrom(ada, "ChatImageModal");
  await messageRows(ben)
    .getByRole("button", { name: /Tap to view once/ })
    .waitFor();

  await attach(ada, "Photos", PHOTO);
  await preview.getByRole("button", { name: "Disappearing message" }).click();
  await ada.page.getByRole("menuitemradio", { name: "5 minutes" }).click();
  await sendFrom(ada, "ChatImageModal");
  await messageRows(ben).getByTestId("tapToDownload").click();
  await messageRows(ben).getByRole("timer").waitFor();
  await leaveChat(ben);

  // A group's link makes a card, which leads whoever taps it into the group.
  const cleo = await openChatter(world.server, "Cleo");
  await addFriend(ben, { name: "Cleo", number: cleo.userNumber }, { askBack: false });
  await createGroup(ben, "Climbers", [cleo.userNumber]);
  await openGroupDetails(ben);
  await ben.tap("Invite by link");
  await ben.tap("Share");
  await ben.tap("Send in Yarvo");
  await ben.page
    .getByTestId("shareContactModal")
    .getByRole("button", { name: /Ada/ })
    .first()
    .click();
  await ben.page.getByTestId("shareContactModal_share").click();
  await messageRows(ada)
    .getByRole("button", { name: /Climbers/ })
    .click();
  await groupFooter(ada).getByRole("button", { name: "Ask to join" }).waitFor();
});

test("a first video is stored over a dead line, and called off before its bubble's code has come", async () => {
  const { ada, ben } = await openFriends();
  // Nothing is kept on the phone, so all code comes over the line.
  const neverStore = "navigator.serviceWorker.register = () => new Promise(() => {})";
  await ada.page.addInitScript(neverStore);
  // This page, too: it may not have asked for its worker yet, which would undo what follows.
  await ada.page.evaluate(`void (${neverStore})`);
  await ada.page.evaluate(async () => {
    const workers = await navigator.serviceWorker.getRegistrations();
    await Promise.all(workers.map((worker) => worker.unregister()));
  });
  await ada.page.route(/\/VideoMessage/, () => {});
  await ada.open();
  await unlock(ada);
  await openChat(ada, "Ben");

  // What writes files has come by itself.
  const hasWriter = () =>
    ada.page.workers().some((worker) => worker.url().includes("/files.worker"));
  await expect.poll(hasWriter).toBe(true);

  const cancel = ada.page.getByRole("button", { name: "Cancel sending" });
  const sendAndAsk = async () => {
    await attach(ada, "Videos", fixture("clip.mp4"));
    await modal(ada, "ChatVideoModal").waitFor();
    const letGo = ada.line.hold("up");
    await sendFrom(ada, "ChatVideoModal");
    await cancel.click();
    return letGo;
  };
  const letFirstGo = await sendAndAsk();
  await ada.tap("Discard");
  await cancel.waitFor({ state: "detached" });
  letFirstGo();

  // Whoever answers too late learns that it has gone, and can still take it back.
  const letSecondGo = await sendAndAsk();
  letSecondGo();
  await ben.sees(/^Video/);
  await ada.tap("Discard");
  await ada.tap("Erase for everyone");
  await ben.sees("Message erased");

  // Code that doesn't come is said to be missing, and the next try fetches it anew.
  await ada.page.route(/\/voice-/, () => {});
  await ada.tap("Voice note");
  await ada.sees("Voice notes need a connection the first time.");
  await ada.page.unroute(/\/voice-/);
  await ada.tap("Voice note");
  await ada.page.getByTestId("voiceBar").waitFor();
});

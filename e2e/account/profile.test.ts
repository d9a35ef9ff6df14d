/*
 * Drives two befriended phones against a test server and checks each change on a profile in two
 * places: on the page and, where it matters, in the server's store. Refusals are played by
 * intercepting one request, after which the same press goes through to the server. The tests thus
 * show first that a failure changes nothing, and then that the repeated attempt does. Page
 * locators are scoped to the front profile screen.
 */
import { expect, test } from "vitest";
import type { Phone } from "../harness";
import { frontScreen, PIN, unlock } from "../steps/accounts";
import { enterChat, messageRow, openChat, openProfile, write } from "../steps/chats";
import { whileLater } from "../steps/clocks";
import { contactRow, openContacts, openFriends, type Person } from "../steps/friends";
import { inHaste, turn } from "../steps/gestures";
import { dismiss, returnWith } from "../steps/settings";

/**
 * Scoped to the screen in front, as a chat or a list beneath may hold buttons and headings of the
 * same name.
 */
const profileOn = (phone: Phone) => frontScreen(phone, "chatViewDetails");

async function press(phone: Phone, name: string): Promise<void> {
  await profileOn(phone).getByRole("button", { name, exact: true }).click();
}

async function showProfile(phone: Phone, person: Person): Promise<void> {
  await openContacts(phone);
  await contactRow(phone, person).click();
  await profileOn(phone).waitFor();
}

/**
 * Gives each person's number along with the phone, since the store is asked by number and the
 * contact rows by person.
 */
async function twoFriends() {
  const { world, ada, ben, adas, bens } = await openFriends({
    ben: { theme: "light", size: "small" },
  });
  return {
    store: world.server.store,
    a: ada,
    b: ben,
    ada: { name: "Ada", number: adas },
    ben: { name: "Ben", number: bens },
  };
}

/**
 * Without a status of its own the reply goes out as 200, so the refusal stands in the body alone.
 */
const REFUSAL = { json: { status: "error", data: "not_now" } };

test("what is changed on a profile holds, and a refused termination erases nothing", async () => {
  const { store, a, b, ada, ben } = await twoFriends();
  await openChat(a, "Ben");
  await write(a, "See you at six");
  await openProfile(a);
  await press(a, "Edit");
  await a.page.getByRole("textbox", { name: "Contact name" }).fill("Benny");
  await a.tap("Save");
  await profileOn(a).getByRole("heading", { name: "Benny" }).waitFor();
  // Two opposite presses in quick succession: the last one has to win, here and after the restart.
  await inHaste(a, async () => {
    await press(a, "Add to favourites");
    await press(a, "Remove from favourites");
  });
  await press(a, "Mute");
  await a.page.getByRole("button", { name: "For 8 hours" }).click();
  const muteControl = (name: string) => profileOn(a).getByRole("button", { name, exact: true });
  await muteControl("Unmute").waitFor();
  // A page that stays open follows the clock, at the latest when the person is back.
  await a.cutNetwork();
  // 8 * 60 + 1 = 481, one minute past the eight hours chosen above. With the network cut, the
  // phone must find the end of the mute by its own clock. The later hour holds just inside this
  // callback: after the restart the mute is expected to stand.
  await whileLater(a, 8 * 60 + 1, async () => {
    await returnWith(a, PIN);
    await muteControl("Mute").waitFor();
  });
  await a.restoreNetwork();
  await press(a, "Chat");
  await frontScreen(a, "chat").getByText("Benny").first().waitFor();

  await a.restart();
  await unlock(a);
  await showProfile(a, ben);
  await profileOn(a).getByRole("heading", { name: "Benny" }).waitFor();
  await profileOn(a).getByRole("button", { name: "Remove from favourites" }).waitFor();
  await profileOn(a).getByRole("button", { name: "Unmute" }).waitFor();

  // Refuses one request; the second "Cut off" further down reaches the server.
  await a.page.route(/UserFriend\/block$/i, (route) => route.fulfill(REFUSAL), { times: 1 });
  await press(a, "Cut off");
  await dismiss(a, "erased for you both", "Cut off");
  await a.page.getByRole("alertdialog").getByRole("button", { name: "OK" }).click();
  await press(a, "Chat");
  await enterChat(a);
  // The message and the friendship are both looked at, since a refused termination might have
  // erased the one and kept the other.
  await messageRow(a, "See you at six").waitFor();
  expect(store.contacts.between(ada.number, ben.number)).toMatchObject({ isFriend: true });

  await openChat(b, "Ada");
  // Makes sure the row is there first; otherwise waiting for it to vanish would succeed at once.
  await messageRow(b, "See you at six").waitFor();
  await openProfile(a);
  await press(a, "Cut off");
  await dismiss(a, "erased for you both", "Cut off");
  await frontScreen(a, "messages").waitFor();
  // Ben does nothing here: his open chat has to lose the message by itself.
  await messageRow(b, "See you at six").waitFor({ state: "detached" });
  const standing = store.contacts.between(ada.number, ben.number);
  expect(standing).toMatchObject({ isFriend: false, isBlocked: true });
});

test("the team's news stop, and a report blocks, only once the server has agreed", async () => {
  const { store, a, b, ada, ben } = await twoFriends();
  await openChat(b, "Yarvo");
  const news = (await openProfile(b)).getByRole("switch", { name: "Send me news and updates" });
  const isStored = () => store.accounts.get(ben.number).profile.enableMkt;
  await b.page.route(/mktmode$/i, (route) => route.fulfill(REFUSAL), { times: 1 });
  await news.click();
  await dismiss(b, "Couldn’t save");
  // The switch has to be back on by the time the notice is dismissed, in step with the store.
  expect([await news.isChecked(), isStored()]).toEqual([true, true]);
  await turn(news, false);
  await expect.poll(isStored).toBe(false);

  await showProfile(a, ben);
  await press(a, "Report and block");
  const send = a.page.getByRole("button", { name: "Send report" });
  await a.tap("Something else");
  const words = a.page.getByRole("textbox", { name: "What happened?" });
  // A lone space doesn't count as an answer.
  await words.fill(" ");
  expect(await send.isDisabled()).toBe(true);
  await words.fill("Sells fake tickets");
  // Another reason takes the text field away; what was typed must return with it.
  await a.tap("Fraud");
  await words.waitFor({ state: "detached" });
  await a.tap("Something else");
  expect(await words.inputValue()).toBe("Sells fake tickets");
  await a.cutNetwork();
  await send.click();
  // Passes over alerts without a word in them and takes the last of the rest.
  await a.page.getByRole("alert").filter({ hasText: /\w/ }).last().waitFor();
  expect(store.contacts.between(ada.number, ben.number).isBlocked).toBe(false);
  await a.restoreNetwork();
  // The form has kept its reason and its words, so the failed report is sent again with one press.
  await send.click();
  await dismiss(a, "We have your report");
  await frontScreen(a, "messages").waitFor();
  expect(store.contacts.between(ada.number, ben.number).isBlocked).toBe(true);
});

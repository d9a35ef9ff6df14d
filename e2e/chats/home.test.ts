/*
 * Checks the chat list on the home screen: requests, unread counts, the row menu, search, pinning,
 * erasing and the times shown. The short helpers at the top find rows inside the home screen and
 * return locators or polls that look again on each use. A probe sends messages and seeds chats
 * without going through the screens, while the tests do the rest by hand as a person would. Only
 * mounted rows can be seen this way, so a check on the rows speaks for the part of the list that
 * is rendered.
 */
import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import { SIZES } from "../harness/browser";
import type * as Probe from "../probes/home.probe";
import { PIN, register } from "../steps/accounts";
import { enterChat, leaveChat, messageRows, openChat, write } from "../steps/chats";
import { openContacts } from "../steps/friends";
import { dismiss, returnWith } from "../steps/settings";

const probe = new URL("../probes/home.probe.ts", import.meta.url);

const home = (phone: Phone) => phone.page.getByTestId("home");
const rows = (phone: Phone) => home(phone).getByTestId(/^chatRow_/);
/**
 * Matches any part of the row's text, so "Theo" would also find Theodora, and "Person 1" would
 * find Person 10. "Person 0" fits a single seeded name.
 */
const row = (phone: Phone, name: string) => rows(phone).filter({ hasText: name });
const filter = (phone: Phone, name: string) => home(phone).getByRole("tab", { name }).click();
/**
 * An unfinished poll over the texts of the mounted rows, from top to bottom. The caller adds the
 * matcher and must await it.
 */
const shown = (phone: Phone) => expect.poll(() => rows(phone).allInnerTexts());
const rowWith = (text: string | RegExp) => expect.stringMatching(text);

/**
 * Leaves the phone on the messages tab and returns its number, which others need to write to it.
 */
async function openMessagesTab(phone: Phone, name: string): Promise<string> {
  const number = await register(phone, name);
  await phone.page.getByTestId("tab_messages").click();
  return number;
}

/**
 * Opens the menu from the keyboard. The item's name must match exactly, because "Pin" would
 * otherwise also fit "Unpin".
 */
async function chooseFromMenu(phone: Phone, name: string, action: string): Promise<void> {
  await home(phone)
    .getByRole("button", { name: `More actions for ${name}` })
    .press("Enter");
  await phone.page.getByRole("menuitem", { name: action, exact: true }).click();
}

/** How often a row has begun to glide since. */
async function countGlides({ page }: Phone): Promise<() => Promise<unknown>> {
  await page.evaluate(() => {
    const { animate } = Element.prototype;
    // Kept on the page's global object so that a later evaluate can read it. Loading the page
    // again would lose both the count and the patch.
    Object.assign(globalThis, { glides: 0 });
    Element.prototype.animate = function (...motion) {
      // Only list rows carry this attribute, so other animations aren't counted. The original
      // method still runs on the same element, and the rows really move.
      if (this.matches("[data-index]")) Object.assign(globalThis, { glides: glides() + 1 });
      return animate.apply(this, motion);
    };
    // Stands below the patch that uses it, which works because the patch is called only once
    // something is animated, after this line has run.
    const glides = (): number => Reflect.get(globalThis, "glides");
  });
  return () => page.evaluate("glides");
}

test("a stranger's request ends the onboarding, becomes a chat and keeps its row current", async () => {
  const world = await openWorld({ probe });
  const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
  const [adaNumber] = await Promise.all([openMessagesTab(ada, "Ada"), openMessagesTab(ben, "Ben")]);
  await home(ada).getByText("Add your first contact").waitFor();
  await home(ada).getByText("Quon:").waitFor();
  // The welcome chat still lies under the first steps, so no tab tells of it.
  await expect.poll(() => ada.probe<typeof Probe>().unreadChats()).toBe(1);
  // What nobody has opened yet doesn't lie over the tab in front.
  await ada.page.getByTestId("tab_friendsNRequests").click();
  const title = ada.page.getByRole("heading", { name: "Contacts" });
  // The picture is compared byte for byte with a later one, so anything lying over the title, even
  // partly, makes them differ.
  const atFirst = await title.screenshot();
  await ada.page.getByTestId("tab_callLogs").click();
  // Counting doesn't wait, so the switch of tabs must be complete before the badge is looked for.
  await ada.page.locator('[data-tab="callLogs"]:not([inert])').waitFor();
  expect(await ada.page.getByTestId("tabBadge_messages").count()).toBe(0);
  await ada.page.getByTestId("tab_friendsNRequests").click();
  expect((await title.screenshot()).equals(atFirst)).toBe(true);
  await ada.page.getByTestId("tab_messages").click();
  // Has to come before Ben writes, as his message is then looked for under the requests.
  await ada.probe<typeof Probe>().takeStrangersAsRequests();

  await ben.probe<typeof Probe>().sendText(adaNumber, "Is that you?");
  await filter(ada, "Requests");
  await ada.tap("Accept");
  await enterChat(ada);
  // The filter is still set to requests after the chat is left, so accepting must have emptied
  // that list.
  await leaveChat(ada);
  await ada.sees("No message requests");
  await filter(ada, "All messages");

  await ben.probe<typeof Probe>().sendText(adaNumber, "Lunch?");
  await ben.probe<typeof Probe>().sendText(adaNumber, "At one");
  // Both messages arrived after the chat was left, hence the 2 at the end. The text of a row runs
  // over several lines, so the s flag lets the dots cross them. The order matters too: Ben stands
  // above the welcome chat.
  await shown(ada).toEqual([rowWith(/^B?\s*Ben.*At one\s+2/s), rowWith("Yarvo")]);

  await chooseFromMenu(ada, "Ben", "Mute");
  await ada.tap("For 8 hours");
  await row(ada, "Ben").getByRole("img", { name: "Muted" }).waitFor();

  // The arrow's count is of unread chats, so it leads to them from any tab.
  await openContacts(ada);
  await ada.page
    .getByTestId(/^friendsComponent_/)
    .first()
    .click();
  await ada.tap("Chat");
  await enterChat(ada);
  await ada.tap("Back, unread chats: 1");
  await ada.page.getByRole("tab", { name: /^Messages/, selected: true }).waitFor();

  // Makes sure that Ben's list did show the message, or its absence after the erasing would prove
  // nothing.
  await shown(ben).toContainEqual(rowWith("At one"));
  await chooseFromMenu(ada, "Ben", "Erase");
  await ada.tap("Erase for everyone");
  await dismiss(ada, "It can’t be brought back", "Erase");
  await shown(ada).toEqual([rowWith("Yarvo")]);
  await shown(ben).not.toContainEqual(rowWith("At one"));
});

test("a long list is searched, pinned and erased from, with few rows mounted", async () => {
  const world = await openWorld({ probe });
  const phone = await world.phone("phone-a");
  await openMessagesTab(phone, "Mara");
  // With the three named chats this makes 63, far more than the twenty rows that may be mounted at
  // once.
  const others = Array.from({ length: 60 }, (_, index) => ({ name: `Person ${index}` }));
  await phone
    .probe<typeof Probe>()
    .seedChats([
      { name: "Inês", message: { content: "ÉCLAIRS at 100%" } },
      { name: "Theo" },
      { name: "Theodora" },
      ...others,
    ]);
  // Waiting for a row comes first, since an empty list would also have fewer than twenty.
  await row(phone, "Theodora").waitFor();
  expect(await rows(phone).count()).toBeLessThan(20);

  // Rows make room for another one only if it moves before the person's eyes.
  const glides = await countGlides(phone);
  await row(phone, "Person 0").click();
  await enterChat(phone);
  await write(phone, "Hello");
  await leaveChat(phone);
  // The new order has to be in place before the glides are read. This row moved up while the chat
  // covered the list, so none may have been counted.
  await expect.poll(() => rows(phone).first().innerText()).toContain("Person 0");
  expect(await glides()).toBe(0);
  await chooseFromMenu(phone, "Theodora", "Pin");
  await expect.poll(() => rows(phone).first().innerText()).toContain("Theodora");
  expect(await glides()).toBeGreaterThan(0);

  const search = home(phone).getByRole("searchbox");
  // The message has the word in capitals, so the search must ignore case, for the accented letter
  // too. The hit is a message and therefore not among the chat rows.
  await search.fill("éclairs");
  await home(phone)
    .getByTestId(/^searchHits_/)
    .filter({ hasText: "Inês" })
    .waitFor();
  await search.fill("theo");
  await shown(phone).toHaveLength(2);

  // The menu now offers the opposite action, which shows that the pin was kept. The same menu is
  // then opened with its key to start the selection.
  await row(phone, "Theodora").click({ button: "right" });
  await phone.page.getByRole("menuitem", { name: "Unpin" }).waitFor();
  await phone.page.keyboard.press("Escape");
  await row(phone, "Theodora").press("ContextMenu");
  await phone.tap("Select all");
  // Selecting all takes in only what the search has left, two chats out of more than sixty.
  await phone.sees("Selected: 2");
  await phone.tap("Erase selected chats");
  await phone.tap("Erase for me");
  await dismiss(phone, "Erase the selected chats (2)?", "Erase");
  // The search still holds "theo", so the list is empty although the other chats remain.
  await shown(phone).toEqual([]);
  // A phone that is turned with its keyboard away shrinks as if the keyboard had come.
  await search.focus();
  await phone.page.setViewportSize(SIZES.onItsSide);
  await search.press("Escape");
  await phone.page.getByTestId("tab_messages").waitFor();
  await phone.page.setViewportSize(SIZES.usual);
  // The full list has to be back before the next check, which an empty list would pass as well.
  await row(phone, "Inês").waitFor();
  await shown(phone).not.toContainEqual(rowWith("Theo"));
});

test("after a journey the list and the open chat tell the time of the place", async () => {
  const phone = await (await openWorld({ probe })).phone("phone-a");
  await openMessagesTab(phone, "Mara");
  await phone.probe<typeof Probe>().seedChats([{ name: "Inês" }, { name: "Theo" }]);
  await openChat(phone, ".*Inês");
  // The list stays mounted beneath the open chat, so one pass can read the row and the time of the
  // last message together.
  const labels = [row(phone, "Inês"), messageRows(phone).locator("time").last()];
  const before = await Promise.all(labels.map((label) => label.textContent()));

  // Playwright sets a time zone only when a context is created, so changing it midway takes the
  // browser's own protocol. Kathmandu is 5 hours 45 minutes ahead of UTC: 12:00 there becomes
  // 17:45.
  const browser = await phone.page.context().newCDPSession(phone.page);
  // No full hour from anywhere else, so that the minutes change too.
  await browser.send("Emulation.setTimezoneOverride", { timezoneId: "Asia/Kathmandu" });
  await returnWith(phone, PIN);
  // Each label is compared with its own earlier text, and polled because it may be drawn anew only
  // some time after the return.
  for (const [index, label] of labels.entries()) {
    await expect.poll(() => label.textContent()).not.toBe(before[index]);
  }
});

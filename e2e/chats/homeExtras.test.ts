/*
 * These tests play out what surrounds the chat list on the home screen: the tour, the account
 * switch, layouts sent by the server, notices and the actions behind a row. A probe module puts a
 * phone into the wanted state, such as seeded chats or a received layout, and the test then works
 * the page by role, text and test id. Small helpers find a row, swipe it and answer the dialog
 * that follows. Each test opens its own world, so the tests share constants but no state.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { readSettings, type Settings } from "@server/settings";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import type * as Probe from "../probes/homeExtras.probe";
import { frontScreen, register, unlock } from "../steps/accounts";
import { leaveChat, openChat } from "../steps/chats";
import { addFriend, saveNumber } from "../steps/friends";
import { putFingerOn, restingBox, restOf } from "../steps/gestures";

/**
 * Probe is imported as a type only, which leaves nothing at run time. The module therefore travels
 * by this URL, and inPage depends on a world that was opened with it.
 */
const probe = new URL("../probes/homeExtras.probe.ts", import.meta.url);

const inPage = (phone: Phone) => phone.probe<typeof Probe>();
const home = (phone: Phone) => phone.page.getByTestId("home");
const showHome = (phone: Phone) => phone.page.getByTestId("tab_messages").click();
/**
 * The filter matches a part of the row's whole text, whatever its case. A row can thus be found by
 * the name in it or by its latest text, as "It’s Ben" is used below. Two matching rows would make
 * a click fail.
 */
const row = (phone: Phone, name: string) =>
  home(phone)
    .getByTestId(/^chatRow_/)
    .filter({ hasText: name });
/**
 * Without exact, "Block" would also match a button called "Unblock", because names are otherwise
 * compared as substrings without regard to case.
 */
const answer = (phone: Phone, name: string) =>
  phone.page.getByRole("alertdialog").getByRole("button", { name, exact: true }).click();

/**
 * A positive dx moves the finger to the right, a negative one to the left. The box that restingBox
 * returns isn't used: the call stands here so that the finger goes down only after it has
 * resolved.
 */
async function swipe(target: Locator, dx: number): Promise<void> {
  await restingBox(target);
  const finger = await putFingerOn(target, { dx });
  await finger.lift();
}
const swipeLeft = (target: Locator) => swipe(target, -170);

/**
 * Two actions lie inside each other: a press on the row shows a toast, while the icon button
 * within it dismisses the banner. The name in double braces is filled in from the chat, so in the
 * chat with Inês the test looks for "Hello Inês". The toast's 30 seconds leave ample time to find
 * it.
 */
const BANNER = {
  type: "row",
  style: {
    margin: 10,
    padding: 12,
    gap: 10,
    borderRadius: 14,
    alignItems: "center",
    backgroundColor: "$colors.iconBackgroundColor",
  },
  action: { type: "toast", message: "Pressed", duration: 30_000 },
  children: [
    { type: "badge", props: { text: "NEW" } },
    { type: "text", style: { flex: 1 }, props: { text: "Hello {{chat.name}}", lines: 2 } },
    { type: "iconButton", props: { icon: "close", size: 16 }, action: { type: "dismiss" } },
  ],
};

/**
 * From 500 pixels above the top, a height of 5000 still reaches down to 4500, so wherever such a
 * box is positioned as asked, it hides a whole phone screen.
 */
const COVERING = {
  top: -500,
  left: 0,
  width: 5000,
  height: 5000,
  zIndex: 99999,
  backgroundColor: "red",
};
/**
 * Each root tries another way to make the list unusable: lying over it with fixed or absolute
 * position, pushing it away with huge text whose negative margin pulls the following content up,
 * or passing props of absurd value. "__proto__" is a name that a lookup in a plain object finds
 * even though no icon was entered under it.
 */
const HOSTILE_LAYOUTS = [
  { type: "column", style: { ...COVERING, position: "fixed" }, action: { type: "emit" } },
  { type: "button", style: { ...COVERING, position: "absolute" } },
  { type: "text", style: { fontSize: 900, marginBottom: -900 }, props: { text: "W".repeat(9000) } },
  { type: "iconButton", props: { icon: "__proto__", size: 1e9, color: {} } },
];

test("a new phone gets the tour, and the header's panels lead on", async () => {
  const world = await openWorld({ probe });
  const phone = await world.phone("phone-a", { tour: true });
  const { page } = phone;
  await register(phone, "Mara");

  const tour = page.getByTestId("modal_WhatsNew2Modal");
  await tour.getByRole("heading", { name: "Nine digits are enough" }).waitFor();
  // The pictures of the other pages may be there before this one's.
  await swipeLeft(tour.locator("[aria-hidden=false] img"));
  await tour.getByRole("heading", { name: "Say it, then let it go" }).waitFor();
  await phone.tap("Next");
  await tour.getByRole("heading", { name: "Behind your PIN" }).waitFor();
  await phone.tap("Skip");
  await tour.waitFor({ state: "detached" });

  await showHome(phone);
  await inPage(phone).showWhatsNew();
  await phone.sees("What’s new in Yarvo");
  await phone.tap("Skip");

  await phone.tap("Menu");
  await page.getByRole("menuitem", { name: "New call" }).waitFor();
  // The browser's back must close the menu and leave the page as it is. Opening the menu again
  // afterwards shows that it still works.
  await page.evaluate(() => history.back());
  await phone.noLongerSees("New call");
  await phone.tap("Menu");
  await page.getByRole("menuitem", { name: "New call" }).click();
  await page.getByRole("heading", { name: "Contacts" }).waitFor();
  await showHome(phone);

  // Neither number exceeds nine alone, but 3 + 8 = 11, so the "9+" awaited on the switch needs
  // both accounts. In the list, Club comes before Work although it is remembered later.
  await inPage(phone).rememberAccount("Work", 3);
  await inPage(phone).rememberAccount("Club", 8);
  const account = page.getByTestId("accountSwitch");
  await account.getByText("9+").waitFor();
  // In place of a picture.
  await account.getByText("M", { exact: true }).waitFor();
  await account.click();
  const listed = page.getByTestId("modal_SwitchModal").getByRole("listitem").locator("b");
  await expect.poll(() => listed.allInnerTexts()).toEqual(["Mara", "Club", "Work"]);
  await phone.noLongerSees("9+");
  await page.getByTestId("modal_SwitchModal").getByRole("button", { name: "Settings" }).click();
  await phone.tap(/^Switch account/);
  const actions = page.getByRole("button", { name: "More actions for Work" });
  await actions.press("Enter");
  await page.getByRole("menuitem", { name: "Delete" }).click();
  await phone.tap("Confirm");
  await phone.sees("The account was removed from this phone.");
  await phone.tap("OK");
  await actions.waitFor({ state: "detached" });
});

test("the server's layouts and the notices leave the list usable", async () => {
  const world = await openWorld({ probe });
  const phone = await world.phone("phone-a", { size: "small" });
  await phone.sees("Create account");
  // The region changes after the first screen has come up and before the account is registered.
  // The notice about late notifications is then awaited right after registering.
  await inPage(phone).moveToRegion("CN");
  await register(phone, "Mara");
  await phone.sees("Notifications may come late");
  await phone.tap("Close");
  await showHome(phone);
  await inPage(phone).seedChats([{ name: "Inês" }]);

  for (const [index, root] of HOSTILE_LAYOUTS.entries()) {
    await inPage(phone).receiveLayout("conversation_list", `hostile ${index}`, root);
    // A trial click runs all of Playwright's checks, among them that the element itself would
    // receive the click at that point, but doesn't click. A layout that covers the menu or the row
    // makes it time out, and the list stays as it was for the next round.
    await home(phone).getByRole("button", { name: "Menu" }).click({ trial: true });
    await row(phone, "Inês").click({ trial: true });
  }

  // Both places get the banner under the same name, "hello". It is closed only once, in the chat,
  // and yet the count at the end expects none on the home screen either.
  await inPage(phone).receiveLayout("conversation_list", "hello", BANNER);
  await inPage(phone).receiveLayout("chat_header", "hello", BANNER);
  await inPage(phone).restoreMedia(12, 40);
  await inPage(phone).showToast("Theo erased your chat");
  await phone.sees("12/40");
  await phone.page.getByTestId("yarvoToast").getByRole("button").click();
  // With 40 of 40 the restoring is complete, so its notice has to go by itself. The toast was
  // closed by hand just before, and the pattern below covers both.
  await inPage(phone).restoreMedia(40, 40);
  await phone.noLongerSees(/erased your chat|Restoring media/);

  await openChat(phone, "Inês");
  await frontScreen(phone, "chat")
    .getByRole("button", { name: /Hello Inês/ })
    .click();
  await phone.sees("Pressed");
  await phone.page
    .getByTestId("slot_chat_header")
    .getByRole("button", { name: "Close", exact: true })
    .click();
  await leaveChat(phone);
  // count() doesn't wait, so it relies on leaveChat having brought the home screen back.
  expect(await phone.page.getByTestId(/^slot_/).count()).toBe(0);
});

test("what the server places stays until the server takes it away", async () => {
  // The test keeps its hold on this object and changes it while the server runs. That works only
  // as long as the world goes on using the very same object, so it must be changed in place and
  // not replaced.
  const layouts: Settings["layouts"] = {};
  const world = await openWorld({ probe, settings: { layouts } });
  const list = join(world.server.dataFolder, "layouts.json");
  const layout = {
    id: "news",
    version: 2,
    root: { type: "text", props: { text: "A new server" } },
  };
  await writeFile(list, JSON.stringify({ conversation_list: layout }));
  // The file can be written only now, since its folder belongs to the world that was just opened.
  // Reading it through readSettings puts the layout through the same parsing as a configured path,
  // and Object.assign copies the result into the shared object.
  Object.assign(layouts, readSettings({ YARVO_LAYOUTS: list }).layouts);
  const phone = await world.phone("phone-a");
  await register(phone, "Mara");
  await showHome(phone);
  await inPage(phone).seedChats([{ name: "Inês" }]);
  await phone.sees("A new server");

  delete layouts.conversation_list;
  await phone.restart();
  await unlock(phone);
  await showHome(phone);
  await phone.noLongerSees("A new server");
});

test("a request is declined, and a friend is blocked and terminated from his row by touch", async () => {
  const world = await openWorld({ probe });
  const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
  const [adaNumber, number] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
  await showHome(ada);
  // This has to precede Ben's first contact, which is then expected under "Requests" and not among
  // the ordinary chats.
  await inPage(ada).takeStrangersAsRequests();

  await ben.tap("Enter a Quon");
  await saveNumber(frontScreen(ben, "searchByYarvoNumber"), { name: "Ada", number: adaNumber });
  await ben.sees("Your Quon is active");
  await ben.tap("Done");
  await showHome(ben);

  await home(ada).getByRole("tab", { name: "Requests" }).click();
  await ada.tap("Decline");
  await ada.sees("No message requests");
  await home(ada).getByRole("tab", { name: "All messages" }).click();

  await addFriend(ada, { name: "Ben", number }, { askBack: false });
  await inPage(ben).sendText(adaNumber, "It’s Ben");
  await row(ada, "It’s Ben").waitFor();

  // The actions cover most of the row, so that is where a swipe back begins.
  const block = home(ada).getByRole("button", { name: "Block", exact: true });
  await swipeLeft(row(ada, "Ben"));
  await swipe(block, 170);
  await block.waitFor({ state: "hidden" });

  // Every choice swipes the row open anew, and the button's name depends on what the last choice
  // did: after "Block" the same row offers "Unblock". The exact name keeps the two apart.
  async function choose(action: string): Promise<void> {
    await swipeLeft(row(ada, "Ben"));
    const button = home(ada).getByRole("button", { name: action, exact: true });
    // While the row slides, its neighbour may take the tap.
    await restOf(button);
    await button.tap();
  }
  await choose("Block");
  await answer(ada, "Block");
  await answer(ada, "OK");
  await choose("Unblock");
  await answer(ada, "Yes");
  await choose("Cut off");
  await answer(ada, "Cut off");
  // Cutting off works on both sides: the chat leaves Ada's list and Ben's too, and Ben is told by
  // a toast.
  await row(ada, "Ben").waitFor({ state: "detached" });
  await row(ben, "It’s Ben").waitFor({ state: "detached" });
  await ben.page.getByTestId("yarvoToast").waitFor();
});

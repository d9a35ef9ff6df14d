/*
 * One long conversation between two phones runs through the actions on a message, by touch, mouse
 * and keyboard. Its steps build on each other: later ones count on the reactions, answers and
 * edits that earlier ones left behind, so they can't be reordered freely. The helpers above it
 * poll what a phone shows, because a change made on one phone takes a while to reach the other.
 */
import { expect, test } from "vitest";
import type { Phone } from "../harness";
import { leaveChat, messageField, messageRow, openChat, shownTexts, write } from "../steps/chats";
import { openFriends } from "../steps/friends";
import { restingBox } from "../steps/gestures";
import { bubble, chooseAction, holdMessage, overlay, react } from "../steps/messageActions";

const QUESTION = "Dinner at eight?";
/**
 * The repeated part has 44 characters, so the text comes to 10 + 22 × 44 + 9 = 987.
 */
const LONG = `The plan: ${"walk along the river, then over the bridge, ".repeat(22)}and home.`;

/**
 * Each expected string stands for one chip with all its reactions: ["Like 1, Laugh 1"] is a single
 * chip, and [] means that the message has none.
 */
function showsReactions(phone: Phone, expected: string[]): Promise<void> {
  const chips = bubble(phone, QUESTION).getByTestId("reactionOnMessage");
  const names = () => chips.evaluateAll((all) => all.map((chip) => chip.ariaLabel));
  return expect.poll(names).toEqual(expected.map((list) => `Reactions: ${list}`));
}

async function staysOnScreen(phone: Phone): Promise<void> {
  const parts = overlay(phone).locator("[role=toolbar], [data-testid=liftedMessage], [role=menu]");
  const fits = () =>
    parts.evaluateAll((all) =>
      all.map((part) => {
        const { top, left, right, bottom } = part.getBoundingClientRect();
        return top >= 0 && left >= 0 && right <= innerWidth && bottom <= innerHeight;
      }),
    );
  // Three values are expected, for toolbar, lifted message and menu, so a missing or doubled part
  // fails as surely as one that sticks out. The trial tap then shows that the last item can really
  // be reached.
  await expect.poll(fits).toEqual([true, true, true]);
  await overlay(phone).getByRole("menuitem").last().tap({ trial: true });
}

async function liftsInPlace(phone: Phone): Promise<void> {
  const pressed = phone.page.locator("article [role=group]", { hasText: QUESTION }).first();
  const copy = overlay(phone).getByTestId("liftedMessage").locator("[inert]");
  async function distance(): Promise<number> {
    const [from, to] = await Promise.all([pressed.boundingBox(), copy.boundingBox()]);
    // Combines the differences in position and width into one number: 0.6 pixels off in both x and
    // y gives about 0.85, which still passes. While either box is missing, Infinity keeps the poll
    // going.
    return from && to ? Math.hypot(from.x - to.x, from.y - to.y, from.width - to.width) : Infinity;
  }
  // Waits for the animations around the menu to finish. Measured earlier, a copy still on its way
  // could be close enough merely in passing. Without a menu there is nothing to wait for, and the
  // list is empty.
  await overlay(phone).evaluate((layer) =>
    Promise.all(
      layer
        .querySelector("[role=menu]")
        ?.parentElement?.getAnimations()
        .map((lift) => lift.finished) ?? [],
    ),
  );
  await expect.poll(distance).toBeLessThan(1);
}

/** A hasty hand clicks once more, and would choose whatever lies there. */
async function opensBesideMouse(phone: Phone, text: string): Promise<void> {
  const { x, y, width, height } = await restingBox(bubble(phone, text));
  const mouse = { x: x + width / 2, y: y + height / 2 };
  await phone.page.mouse.click(mouse.x, mouse.y, { button: "right" });
  const menu = await restingBox(overlay(phone).getByRole("menu"));
  expect(menu.y).toBeLessThan(mouse.y);
  // The pointer must lie outside the menu's width. With the mouse at x = 400, a menu from 408
  // onwards passes, and so does one that ends at 392, but one from 390 to 590 fails.
  expect(menu.x > mouse.x || menu.x + menu.width < mouse.x).toBe(true);
  await phone.page.keyboard.press("Escape");
}

test("two people copy, answer, react to, edit and erase their messages", async () => {
  const { ada, ben } = await openFriends({
    ada: { size: "small" },
    ben: { size: "desktop", theme: "light" },
  });
  await openChat(ada, "Ben");
  await openChat(ben, "Ada");
  await write(ben, "The menu is at https://example.com/menu.");
  await write(ada, QUESTION);

  // By touch, and by right click.
  await holdMessage(ada, QUESTION);
  await staysOnScreen(ada);
  const copy = overlay(ada).getByRole("menuitem", { name: "Copy" });
  // She has typed before, and browsers would ring what the menu then focuses.
  expect(await copy.evaluate((item) => getComputedStyle(item).outlineStyle)).toBe("none");
  await copy.tap();
  const clipboard = () => ada.page.evaluate(() => navigator.clipboard.readText());
  await expect.poll(clipboard).toBe(QUESTION);
  await ada.tap("Copy link");
  await expect.poll(clipboard).toBe("https://example.com/menu");

  await opensBesideMouse(ben, QUESTION);
  await react(ben, QUESTION, "Like");
  await showsReactions(ada, ["Like 1"]);
  await react(ada, QUESTION, "Laugh");
  await showsReactions(ben, ["Like 1, Laugh 1"]);
  // A person has one reaction per message: Ben's Heart replaces his Like and goes to the end,
  // behind Ada's Laugh.
  await react(ben, QUESTION, "Heart");
  await showsReactions(ada, ["Laugh 1, Heart 1"]);
  await ada.tap(/^Reactions/);
  const whoReacted = ada.page.getByTestId("modal_ReactionModal");
  await whoReacted.getByRole("tab", { name: "All (2)" }).waitFor();
  await whoReacted.getByText("Ben").waitFor();
  // Pressing her own entry in the list takes Ada's Laugh back, which leaves Ben's Heart.
  await whoReacted.getByRole("button", { name: /^You/ }).click();
  await showsReactions(ben, ["Heart 1"]);

  // By keyboard alone, past a text that is taller than the small phone.
  await write(ben, LONG);
  await holdMessage(ada, "The plan");
  await staysOnScreen(ada);
  await ada.page.keyboard.press("Escape");
  // The long text may have pushed the question out of view. In the middle of the screen there is
  // room around it, so the copy can lift without moving, as liftsInPlace demands.
  await bubble(ben, QUESTION).evaluate((shape) => shape.scrollIntoView({ block: "center" }));
  await bubble(ben, QUESTION).press("Enter");
  await liftsInPlace(ben);
  for (const key of ["ArrowDown", "ArrowDown", "Enter"]) await ben.page.keyboard.press(key);
  await ben.page.locator("textarea:focus").waitFor();
  await write(ben, "Yes, gladly");
  await messageRow(ada, "Yes, gladly").getByRole("button", { name: QUESTION }).click();
  await expect.poll(async () => (await bubble(ada, QUESTION).boundingBox())?.y).toBeGreaterThan(0);

  await chooseAction(ada, QUESTION, "Message info");
  const details = ada.page.getByTestId("modal_messageDetailModal");
  await details
    .getByRole("listitem")
    .filter({ hasText: /Delivered(Today|Yesterday)/ })
    .waitFor();
  await details.getByRole("button", { name: "Back" }).click();

  // While Ben is away, on both phones.
  await ben.cutNetwork();
  // The same reaction a second time removes it. Ben sees that at once though he is offline, while
  // Ada's phone learns of it only after his network is back.
  await react(ben, QUESTION, "Heart");
  await showsReactions(ben, []);
  await chooseAction(ada, QUESTION, "Edit");
  await messageField(ada).fill(`${QUESTION} Or nine`);
  await ada.tap(/^(Send|Save)/);
  await chooseAction(ada, "The menu", "Erase");
  await ada.tap("Erase for me");
  await ada.noLongerSees("The menu");
  // With the keyboard, she goes on from the message where it was.
  await ada.page.locator("[role=log] :focus").waitFor();
  await ben.restoreNetwork();
  await showsReactions(ada, []);
  // The edit is looked for in the quote inside Ben's answer, so it must reach quotes as well as
  // the message. "The menu" stays with Ben, because Ada erased it only for herself.
  await messageRow(ben, "Yes, gladly").getByText("Or nine").waitFor();
  expect(await shownTexts(ben, ["The menu"])).toEqual(["The menu"]);

  // Erases messages of either author. Ada's menu is open on one of them, and closes with it.
  await holdMessage(ada, QUESTION);
  await chooseAction(ben, QUESTION, "Select");
  await messageRow(ben, "The plan").getByRole("checkbox").check();
  await ben.tap("Erase");
  await ben.tap("Erase for everyone");
  for (const phone of [ada, ben]) {
    await phone.noLongerSees(/Dinner|The plan/);
    // The text field's return shows that selecting has ended for Ben and that no menu is left in
    // Ada's way.
    await messageField(phone).waitFor();
  }

  await leaveChat(ada);
  await ada.sees("Yes, gladly");
  await chooseAction(ben, "Yes, gladly", "Erase");
  await ben.tap("Erase for everyone");
  await ada.noLongerSees("Yes, gladly");
});

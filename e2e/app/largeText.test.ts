/*
 * Walks one phone through the app's main screens and has findFlaws look at each in every one of
 * the SIZES. The test leads Ada to a screen, and readInEverySize then changes type and window,
 * waits until no flaw is left, and runs the screen's own check if there is one. Because the
 * screens build on each other, the steps in between have to keep their order: Ben must be a friend
 * before his chat, profile and call can be shown.
 */
import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import { chooseName, frontScreen, register } from "../steps/accounts";
import {
  leaveChat,
  leaveProfile,
  messageField,
  messageRow,
  openChat,
  openProfile,
} from "../steps/chats";
import { addFriend, openContacts } from "../steps/friends";
import { boxOf } from "../steps/gestures";
import { findFlaws } from "../steps/reading";

/** Zoom leaves a page fewer points. The usual size comes last, for the steps in between. */
const SIZES = [
  { name: "doubled type", width: 390, height: 844, type: 32 },
  { name: "a small phone", width: 320, height: 568, type: 16 },
  { name: "150 % zoom", width: 260, height: 563, type: 16 },
  { name: "200 % zoom", width: 195, height: 422, type: 16 },
  { name: "the usual size", width: 390, height: 844, type: 16 },
];

/**
 * Runs once for each size, after the page has been found free of flaws, so it may measure a layout
 * that has settled.
 */
type Check = (size: (typeof SIZES)[number]) => Promise<void>;

async function readInEverySize(phone: Phone, screen: string, check?: Check): Promise<void> {
  const browser = await phone.page.context().newCDPSession(phone.page);
  for (const size of SIZES) {
    // This changes the browser's default type size, not the page's styles. Type that is set in
    // fixed pixels wouldn't follow it.
    await browser.send("Page.setFontSizes", { fontSizes: { standard: size.type } });
    await phone.page.setViewportSize(size);
    const message = `${screen} at ${size.name}`;
    // The layout may take a moment to follow the new size, so flaws count only if they stay until
    // the poll gives up.
    await expect.poll(() => phone.page.evaluate(findFlaws), { message }).toEqual([]);
    await check?.(size);
  }
}

test("the main screens can be read with doubled type, zoomed, and on a small phone", async () => {
  const world = await openWorld();
  const calm = { reducedMotion: true, tone: 440 };
  const [ada, ben] = await Promise.all([
    world.phone("phone-a", calm),
    world.phone("phone-b", calm),
  ]);
  await ada.sees("Create account");
  await readInEverySize(ada, "the start");
  await chooseName(ada, "Ada");
  await ada.sees("Choose a 4-digit PIN");
  await readInEverySize(ada, "the PIN pad");
  // Opens the app anew, since register goes through the sign-up itself and can't begin at the PIN
  // pad.
  await ada.open();

  const name = "Benedita Vasconcelos";
  const [adas, number] = await Promise.all([register(ada, "Ada"), register(ben, name)]);
  await readInEverySize(ada, "the first steps");
  await addFriend(ada, { name, number });
  await readInEverySize(ada, "the chat list");
  await openContacts(ada);
  await readInEverySize(ada, "the contacts");
  await ada.page.getByRole("tab", { name: "Settings" }).click();
  await ada.sees("Change PIN");
  await readInEverySize(ada, "the settings");

  await openChat(ada, name);
  const words = messageRow(ada, "Please add me").getByText("Please add me");
  await readInEverySize(ada, "a chat", async ({ name, type }) => {
    const [field, button] = await Promise.all([
      boxOf(messageField(ada)),
      boxOf(frontScreen(ada, "chat").getByRole("button", { name: "Attach" })),
    ]);
    // The bound grows with the type: 88 pixels at 16, and 176 at the doubled 32.
    expect(field.width, `the field at ${name}`).toBeGreaterThan(5.5 * type);
    const [middle, beside] = [field, button].map(({ y, height }) => y + height / 2);
    expect(beside, `the button beside it at ${name}`).toBeCloseTo(middle ?? 0, 0);
    const drawn = await words.evaluate((element) => getComputedStyle(element).fontSize);
    // A message keeps its share of the type size: 15px at 16, and 30px at 32.
    expect(drawn, `a message at ${name}`).toBe(`${(15 / 16) * type}px`);
  });

  const profile = await openProfile(ada);
  await readInEverySize(ada, "a profile");
  await profile.getByRole("button", { name: "Chat theme" }).click();
  await frontScreen(ada, "SelectWallpaper").getByRole("slider").waitFor();
  await readInEverySize(ada, "the chat theme");
  await ada.tap("Wallpaper");
  await ada.sees("My photos");
  await readInEverySize(ada, "the wallpapers");
  await ada.tap("Cancel");
  await frontScreen(ada, "SelectWallpaper").getByRole("button", { name: "Back" }).click();
  await leaveProfile(ada);

  await frontScreen(ada, "chat").getByRole("button", { name: "Attach" }).click();
  await ada.sees("Camera");
  await readInEverySize(ada, "the attachments");
  await ada.page.keyboard.press("Escape");

  await leaveChat(ada);
  await openContacts(ada);
  await addFriend(ben, { name: "Ada", number: adas }, { askBack: false });
  await ada.tap(`Call ${name}`);
  await ben.tap("Decline");
  await ada.sees("Leave a message?");
  await readInEverySize(ada, "a call that was declined", async ({ name }) => {
    if (name !== "a small phone") return;
    const [choice, close] = await Promise.all(
      ["Text", "Close"].map((button) =>
        ada.page.getByRole("button", { name: button }).boundingBox(),
      ),
    );
    // A button that can't be seen has no box, which fails this as well. Otherwise the lower edge
    // of "Text" has to lie at or above the top of "Close".
    expect(choice && close && choice.y + choice.height <= close.y, "a choice in sight").toBe(true);
  });
  await ada.tap("Close");
  await ada.page.getByRole("tab", { name: "Calls" }).click();
  await ada.sees("Outgoing voice call");
  await readInEverySize(ada, "the calls");
});

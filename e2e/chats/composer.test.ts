/*
 * Drives simulated phones through the message field of a chat: typing, sending, replying, editing,
 * pasting and keeping drafts. Tests open their phones with a world or with ready-made friends, act
 * through shared steps, and check what both sides show. A probe serves where a test must open a
 * chat by its number or wait until settings are stored before the app goes down. Phones react in
 * their own time, so most checks poll the field or wait for a row, and movement is watched frame
 * by frame inside the page.
 */
import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import type * as probe from "../probes/composer.probe";
import { frontScreen, register, unlock } from "../steps/accounts";
import {
  enterChat,
  leaveChat,
  messageField,
  messageRow,
  openChat,
  tapBanner,
  write,
} from "../steps/chats";
import { openAda, openFriends } from "../steps/friends";
import { restingBox, restOf } from "../steps/gestures";
import { chooseAction } from "../steps/messageActions";

/**
 * Milliseconds between two tries of a poll. In openChatWith each try is also a tap, so this sets
 * how fast the taps repeat.
 */
const PATIENT = { interval: 250 };

/**
 * Resolved against this module, so the path holds whatever directory the tests are started from.
 */
const PROBE = { probe: new URL("../probes/composer.probe.ts", import.meta.url) };

/**
 * A poll ends once exactly one of two things is in front: a chat whose heading contains the title,
 * or the caution screen. Zero means another tap. enterChat then has to finish the opening,
 * whichever of the two came up.
 */
async function openChatWith(phone: Phone, number: string, title: string): Promise<void> {
  // Taps again until the chat shows: a second opening within a second counts as a slip of the finger.
  await expect
    .poll(async () => {
      await phone.probe<typeof probe>().openChatWith(number);
      const heading = frontScreen(phone, "chat").getByRole("heading", { level: 1 });
      return heading.filter({ hasText: title }).or(frontScreen(phone, "QuonCaution")).count();
    }, PATIENT)
    .toBe(1);
  await enterChat(phone);
}

/**
 * Hands back an unfinished poll: the caller adds the matcher and must await it, or nothing is
 * checked. The value is read anew on each try.
 */
const fieldOf = (phone: Phone) => expect.poll(() => messageField(phone).inputValue(), PATIENT);

/** Follows the message from now on. The returned function tells whether it has moved down again. */
async function followRow(phone: Phone, text: string): Promise<() => Promise<boolean>> {
  // The handle keeps the state object alive in the page, so the frame loop goes on after this call
  // and the returned function later reads the same object.
  const followed = await messageRow(phone, text).evaluateHandle((row) => {
    const state = { highest: Number.POSITIVE_INFINITY, hasSunk: false };
    const look = () => {
      const { top } = row.getBoundingClientRect();
      // Heights grow downwards, so sinking means a larger top. One pixel is forgiven: after a
      // highest point of 300, a top of 300.8 passes and 301.5 counts. The infinite start keeps the
      // first look from counting, and the loop ends at the first sinking, so the flag stays true.
      state.hasSunk = top > state.highest + 1;
      state.highest = Math.min(top, state.highest);
      if (!state.hasSunk) requestAnimationFrame(look);
    };
    // Looks once at once, so the starting place is on record before the caller does anything that
    // could move the row.
    look();
    return state;
  });
  return () => followed.evaluate(({ hasSunk }) => hasSunk);
}

test("a stranger writes up to the limit, is answered, and is seen typing and leaving", async () => {
  const world = await openWorld(PROBE);
  const [ada, ben] = await Promise.all([
    world.phone("phone-a", { size: "desktop", realMotion: true }),
    world.phone("phone-b"),
  ]);
  const [adas, bens] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
  await openChatWith(ada, bens, "Ben");
  await ada.sees("This Quon isn’t in your contacts");
  await write(ada, "Hello");
  await write(ada, "It’s Ada");
  // A stranger may send three messages. Two are gone here, so one is left, and the next one brings
  // the notice that closes the field.
  await ada.sees(/^Messages left until they reply or add you: 1$/);
  await write(ada, "From the studio");
  await ada.sees(/You can write again once/);

  await openChatWith(ben, adas, "Ada");
  await messageField(ben).fill("Hello Ada");
  // The second of a hasty double tap lands where the microphone has just appeared.
  await frontScreen(ben, "chat").getByRole("button", { name: "Send", exact: true }).dblclick();
  await ben.sees("Online");

  const { keyboard } = ada.page;
  // The wait starts together with the typing, because the indicator may be gone again if one looks
  // for it only afterwards.
  await Promise.all([
    ben.page.getByTestId("typingIndicator").waitFor(),
    messageField(ada).pressSequentially("Two"),
  ]);
  await keyboard.press("Shift+Enter");
  await keyboard.type("lines ");
  // The Enter that picks a word of an input method belongs to that method.
  const input = await ada.page.context().newCDPSession(ada.page);
  // The composition is still open when Enter goes down, and only insertText replaces it with the
  // chosen word. Had that Enter sent the message, the field would no longer hold both lines.
  await input.send("Input.imeSetComposition", { text: "にほ", selectionStart: 2, selectionEnd: 2 });
  await input.send("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "Enter", code: "Enter" });
  await input.send("Input.insertText", { text: "日本" });
  await fieldOf(ada).toBe("Two\nlines 日本");

  // Following has to begin before Enter, as the movement in question starts with the sending. The
  // words typed right after it must land in the emptied field and not in the message.
  const hasSunk = await followRow(ada, "Hello Ada");
  await keyboard.press("Enter");
  await keyboard.type("and on");
  await messageRow(ben, "lines 日本").waitFor();
  // The field gave up a line before the message stood in the list, and the list stayed.
  expect(await hasSunk()).toBe(false);
  await fieldOf(ada).toBe("and on");
  // A letter that is typed among the messages goes to the field.
  await frontScreen(ada, "chat").getByTestId("chatList").focus();
  await keyboard.type("!");
  await fieldOf(ada).toBe("and on!");
  // Escape cancels a reply before it leaves the chat.
  await chooseAction(ada, "Hello Ada", "Reply");
  const quote = frontScreen(ada, "chat").getByTestId("chatFooter_View_7");
  await quote.waitFor();
  await keyboard.press("Escape");
  await quote.waitFor({ state: "detached" });
  await fieldOf(ada).toBe("and on!");

  await ada.stop();
  await ben.page.getByTestId("typingIndicator").waitFor({ state: "detached" });
  expect(await messageField(ben).isVisible(), "the field, and no recording").toBe(true);
  // Only the end of the time is fixed by the pattern: 9:05 PM fits, and so does 12:30 PM, whose
  // first digit falls to the part before.
  await expect
    .poll(() => ben.page.getByTestId("presence").textContent(), PATIENT)
    .toMatch(/^Last seen .*\d:\d\d [AP]M$/);
});

test("drafts stay with their chats and what they answer, through hiding and a restart", async () => {
  const { ada, adas, bens } = await openAda(PROBE);

  await openChatWith(ada, bens, "Ben");
  await messageField(ada).pressSequentially("For Ben");
  // Ada's own number opens her chat with herself. Its empty field shows that the draft for Ben
  // stayed behind.
  await openChatWith(ada, adas, "Note to self");
  await fieldOf(ada).toBe("");

  await write(ada, "What do we need?");
  await chooseAction(ada, "What do we need?", "Reply");
  await messageField(ada).pressSequentially("Buy milk and ");
  await ada.hide();
  // Hiding starts the saving, and the restart has to wait for its end, or the draft could be lost
  // for a reason that this test isn't about.
  await ada.probe<typeof probe>().settingsStored();
  await ada.restart();
  await unlock(ada);
  await frontScreen(ada, "messages").waitFor();

  await openChatWith(ada, adas, "Note to self");
  await fieldOf(ada).toBe("Buy milk and ");
  const quote = frontScreen(ada, "chat").getByTestId("chatFooter_View_7");
  // The draft comes back together with the message it answers, not just as bare words.
  await quote.getByText("What do we need?").waitFor();
  await openChatWith(ada, bens, "Ben");
  await fieldOf(ada).toBe("For Ben");
});

test("what is written in an edit or a banner outlasts a kill", async () => {
  const { ada, ben } = await openFriends(PROBE);
  // Nothing hides the app before the kill, so the words must have been stored while it was still
  // in front. They are then expected in the chat's own field, even if they were typed in a banner.
  async function killAfter(words: string): Promise<void> {
    await ada.probe<typeof probe>().settingsStored(words);
    await ada.kill();
    await ada.start();
    await unlock(ada);
    await openChat(ada, "Ben");
    await fieldOf(ada).toBe(words);
  }
  await openChat(ben, "Ada");
  // The banner comes only with Ben's message, so tapping and writing run side by side.
  await Promise.all([tapBanner(ada, "Reply"), write(ben, "Where are you?")]);
  await ada.page.getByTestId("messageBanner").getByRole("textbox").fill("On my way");
  await killAfter("On my way");

  await write(ada, "At five");
  // An ordinary draft that the edit pushes out of the field. It has to survive the kill as well
  // and come back once the edit is saved.
  await messageField(ada).fill("And bring");
  await chooseAction(ada, "At five", "Edit");
  await messageField(ada).fill("At five, or a little later");
  await killAfter("At five, or a little later");
  // The button is still there after the kill, so the phone remembers that this is an edit and of
  // which message, not only its text.
  await ada.tap("Save edit");
  await messageRow(ben, "At five, or a little later").waitFor();
  await fieldOf(ada).toBe("And bring");
});

test("a draft is there though the worker that reads it ahead can't load the key", async () => {
  const { ada } = await openAda();
  await openChat(ada, "Ben");
  await messageField(ada).fill("Written yesterday");
  await leaveChat(ada);
  const changed = await ada.page.evaluate(async () => {
    await navigator.serviceWorker.ready;
    const release = (await caches.keys()).find((name) => name.startsWith("release-"));
    const cache = await caches.open(release ?? "");
    const worker = (await cache.keys()).find(({ url }) => url.includes("laterSettings.worker"));
    const code = worker && (await (await cache.match(worker))?.text());
    const headers = { "Content-Type": "text/javascript" };
    if (code) {
      // The line put in front runs before the worker's own code and swaps the class in the
      // worker's global scope alone. A real key is no instance of the empty class, while the page
      // keeps the genuine one.
      await cache.put(worker, new Response(`self.CryptoKey = class {}; ${code}`, { headers }));
    }
    return Boolean(code);
  });
  // Without this check, a renamed cache or worker would leave the script untouched and the test
  // would pass without testing anything.
  expect(changed).toBe(true);

  await ada.restart();
  await unlock(ada);
  await openChat(ada, "Ben");
  await fieldOf(ada).toBe("Written yesterday");
});

test("the field outlasts a lock and tells of a cut paste; lines keep their direction, and can be selected", async () => {
  const { ada, ben, adas, bens } = await openFriends({
    ...PROBE,
    ada: { size: "desktop" },
    ben: { realMotion: true },
  });
  await openChatWith(ben, adas, "Ada");
  await messageField(ben).fill("שלום\nHello !");
  // Moves the caret from the end to just before the exclamation mark. If the lock lost that place,
  // typing would give "Hello !world" instead of "Hello world!".
  await ben.page.keyboard.press("ArrowLeft");
  await ben.hide();
  await ben.bringBack();
  await unlock(ben);
  // Nobody taps the field after unlocking, so the focus must return by itself before the keyboard
  // is used.
  await messageField(ben).and(ben.page.locator(":focus")).waitFor();
  await ben.page.keyboard.type("world");
  await ben.tap("Send");

  // The field already has its final width when a text is pasted, so the messages rise once.
  const hasSunk = await followRow(ben, "Hello world!");
  // Six times 18 characters make 108, enough to wrap and make the field grow, which pushes the
  // messages up.
  await messageField(ben).fill("In so many words, ".repeat(6));
  await restOf(messageRow(ben, "Hello world!"));
  expect(await hasSunk()).toBe(false);

  await openChatWith(ada, bens, "Ben");
  const words = messageRow(ada, "Hello world!").getByText("Hello world!");
  const box = await restingBox(words);
  // Five pixels above the lower edge lies within the last line, whatever else the box holds above
  // it.
  const y = box.y + box.height - 5;
  // Drags from left to right over the words: anywhere else that would be a bubble's swipe.
  await ada.page.mouse.move(box.x + 1, y);
  await ada.page.mouse.down();
  await ada.page.mouse.move(box.x + box.width - 1, y, { steps: 5 });
  await ada.page.mouse.up();
  expect(await ada.page.evaluate(() => String(getSelection()))).toBe("Hello world!");
  // A right click on selected words opens the browser's own menu, and a paste finds the field.
  await ada.page.mouse.click(box.x + 5, y, { button: "right" });
  for (const key of ["c", "v"]) await ada.page.keyboard.press(`ControlOrMeta+${key}`);
  await fieldOf(ada).toBe("Hello world!");

  // One character over the limit, so exactly one is cut and the notice must appear.
  await ada.page.evaluate(() => navigator.clipboard.writeText("a".repeat(10_001)));
  // The notice shows for three seconds.
  await Promise.all([
    ada.sees("A message holds 10,000 characters. The rest was left out."),
    messageField(ada).press("ControlOrMeta+v"),
  ]);
});

/*
 * Follows what another app shares from the system's share sheet, past the lock screen and into the
 * chosen friend's chat. A share is a form posted to /share from within the page, which needs a
 * service worker in control; a pasted file is an event made by hand. Within a test the steps build
 * on each other: the same two phones stay in use, Ben's chat with Ada stays open to receive, and
 * the cache named shared-in has to be gone before the next share begins.
 */
import { readFile } from "node:fs/promises";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import type { Phone } from "../harness";
import { PIN, unlock } from "../steps/accounts";
import { messageRow, messageRows, openChat } from "../steps/chats";
import { openFriends } from "../steps/friends";
import { dismiss, returnWith, setDecoyPin } from "../steps/settings";
import { leaveRoom, limitStorage } from "../steps/storage";

/**
 * A file travels as base64 because arguments of `evaluate` are serialised on their way into the
 * page, and a File wouldn't survive that.
 */
interface Shared {
  name: string;
  type: string;
  base64: string;
}

interface Share {
  text?: string;
  files?: Shared[];
}

/** What the system does when the person picks the app in another one's share sheet. */
async function shareWith(phone: Phone, { text = "", files = [] }: Share): Promise<void> {
  // The controller is null until a worker has taken over the page, and a form sent before that
  // would go to the network. The worker object can't leave the page, so a boolean does.
  const isControlled = () => phone.page.evaluate(() => Boolean(navigator.serviceWorker.controller));
  await expect.poll(isControlled).toBe(true);
  // Submitting replaces the page. The wait has to be in place before that, or it could miss the
  // event.
  await Promise.all([
    phone.page.waitForEvent("domcontentloaded"),
    phone.page.evaluate(
      ({ text, files }) => {
        const form = document.createElement("form");
        Object.assign(form, { method: "POST", action: "/share", enctype: "multipart/form-data" });
        const chosen = new DataTransfer();
        for (const { name, type, base64 } of files) {
          // `atob` gives a string with one character for each byte: "QUI=" becomes "AB", and that
          // becomes 65 and 66.
          const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
          chosen.items.add(new File([bytes], name, { type }));
        }
        const field = (fields: object) =>
          form.append(Object.assign(document.createElement("input"), fields));
        field({ name: "text", value: text });
        // The order of these properties matters: `files` has no effect on an input that isn't of
        // type file yet. Without files the form still sends an empty entry of this name.
        field({ name: "files", type: "file", multiple: true, files: chosen.files });
        // A form outside the document doesn't submit.
        document.body.append(form);
        form.submit();
      },
      { text, files },
    ),
  ]);
}

/** Pastes the file into the composer, as another app left it on the clipboard. */
function paste(phone: Phone, file: Shared, texts: Record<string, string>): Promise<void> {
  return phone.page.getByRole("textbox", { name: "Message" }).evaluate(
    (field, { file, texts }) => {
      const bytes = Uint8Array.from(atob(file.base64), (letter) => letter.charCodeAt(0));
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([bytes], file.name, { type: file.type }));
      for (const [type, text] of Object.entries(texts)) clipboardData.setData(type, text);
      // The browser inserts nothing for an event made by a script, so whatever follows is the
      // app's own doing.
      field.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
    },
    { file, texts },
  );
}

const picker = (phone: Phone) => phone.page.getByTestId("modal_ShareMediaModal");
const button = (within: Locator, name: string | RegExp) =>
  within.getByRole("button", { name, exact: true });
/**
 * This is an unfinished assertion: without a matcher behind it, nothing is checked. It polls
 * because the cache may go a moment after the message has arrived.
 */
const kept = (phone: Phone) =>
  expect.poll(() => phone.page.evaluate(async () => (await caches.keys()).includes("shared-in")));

async function sendTo(phone: Phone, name: RegExp): Promise<void> {
  await picker(phone).getByRole("button", { name }).first().click();
  await button(picker(phone), "Send").click();
}

/** The first preview on a phone points at view once, and is in nobody's way. */
async function sendFirst(phone: Phone): Promise<void> {
  await phone.sees(/can be opened only once/);
  await button(phone.page.getByTestId("modal_ChatImageModal"), "Send").click();
}

test("what another app shares waits for the PIN, outlasts a kill, and goes to the chosen chat", async () => {
  const { ada, ben } = await openFriends();
  await openChat(ben, "Ada");

  const base64 = await readFile(new URL("../fixtures/sideways.jpg", import.meta.url), "base64");
  const photo = { name: "IMG 1.jpg", type: "image/jpeg", base64 };
  await shareWith(ada, { text: "Look at this", files: [photo] });
  // The lock screen shows that the app has opened after the share. Only then does the kill test
  // that the share is kept outside the running page.
  await ada.page.getByTestId("pinComponent_View_1").waitFor();
  await ada.kill();
  await ada.start();
  await unlock(ada);
  await sendTo(ada, /Ben/);
  const preview = ada.page.getByTestId("modal_ChatImageModal");
  expect(await preview.getByRole("textbox").inputValue()).toBe("Look at this");
  await sendFirst(ada);
  await messageRow(ben, "Look at this").locator("img").waitFor();
  await kept(ada).toBe(false);

  await shareWith(ada, { text: "https://example.org/a" });
  await unlock(ada);
  await sendTo(ada, /Ben/);
  await messageRow(ben, "https://example.org/a").waitFor();
  await kept(ada).toBe(false);

  // The bytes are still those of the photo; just the name and the missing type tell that this is
  // another kind of file.
  await shareWith(ada, { files: [{ name: "setup.exe", type: "", base64 }] });
  // The notice shows for a few seconds only, from the moment that the lock is gone.
  await Promise.all([unlock(ada), ada.sees(/kind of file can’t be sent/)]);
  await kept(ada).toBe(false);

  // The share is too large for the disk: it is dropped, the person is told, and the app still has
  // the room that it needs.
  await leaveRoom(ada, 2_000_000);
  // Four characters of base64 hold three bytes, so this makes 6,000,000 bytes, three times the
  // number given to `leaveRoom`.
  const video = { name: "long.mp4", type: "video/mp4", base64: "A".repeat(8_000_000) };
  await shareWith(ada, { files: [video] });
  await limitStorage(ada);
  await Promise.all([unlock(ada), ada.sees(/Couldn’t take in what you shared/)]);
  await kept(ada).toBe(false);

  // An office program copies a picture along with its text, and that isn't wanted. A picture that comes alone is.
  await paste(ben, photo, { "text/plain": "A1", "text/html": "<b>A1</b>" });
  await paste(ben, photo, { "text/html": "<img>" });
  await sendFirst(ben);
  // One picture came from Ada's share, the other is the one that Ben has just pasted.
  await expect.poll(() => messageRows(ben).locator("img").count()).toBe(2);
  const clip = await readFile(new URL("../fixtures/clip.mp4", import.meta.url), "base64");
  await paste(ben, { name: "clip.mp4", type: "video/mp4", base64: clip }, {});
  await ben.page.getByTestId("modal_ChatVideoModal").waitFor();
});

test("what was shared finds nobody after the decoy PIN, and waits for the real one", async () => {
  const DECOY = "1112";
  const { ada, ben } = await openFriends();
  await openChat(ben, "Ada");
  await setDecoyPin(ada, DECOY);
  await shareWith(ada, { text: "The key is under the mat" });
  await unlock(ada, DECOY);
  await button(picker(ada), "Note to self").click();
  await button(picker(ada), "Send").click();
  await dismiss(ada, "Couldn’t reach the server");
  // `count` doesn't wait, so it has to come after the steps that used the picker.
  expect(await picker(ada).getByText("Ben").count()).toBe(0);

  await returnWith(ada, PIN);
  await sendTo(ada, /Ben/);
  await messageRow(ben, "The key is under the mat").waitFor();
});

import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import type { Phone } from "../harness";
import { SIZES } from "../harness/browser";
import { chooseName, enterPin, frontScreen, unlock } from "../steps/accounts";
import { callGone, callScreen, openCallers } from "../steps/calls";
import {
  enterChat,
  leaveChat,
  messageField,
  messageRow,
  messageRows,
  openChat,
  openProfile,
  tapBanner,
  write,
} from "../steps/chats";
import { openContacts } from "../steps/friends";
import { boxOf, putFingerOn, restOf } from "../steps/gestures";
import { hasRecorded } from "../steps/media";
import { dismiss, returnWith, setDecoyPin } from "../steps/settings";

/** Pictures that move, wherever on the screen they are. */
const moving = (phone: Phone, within: string) =>
  expect.poll(() =>
    phone.page
      .getByTestId(within)
      .locator("video")
      .first()
      .evaluate((video: HTMLVideoElement) => video.videoWidth > 0 && video.currentTime > 0),
  );

async function isCovered(below: Locator, above: Locator): Promise<boolean> {
  const [one, other] = await Promise.all([below.boundingBox(), above.boundingBox()]);
  if (!one || !other) throw new Error("One of the two isn't on the screen");
  const meet = (at: "x" | "y", size: "width" | "height") =>
    one[at] < other[at] + other[size] && other[at] < one[at] + one[size];
  return meet("x", "width") && meet("y", "height");
}

/** In a video call the controls leave the picture free after a few seconds. A press brings them back. */
function keepControls({ page }: Phone): Promise<void> {
  const picture = page.getByRole("button", { name: "Show or hide the controls", expanded: false });
  return page.addLocatorHandler(picture, () => picture.click());
}

/** Whether a finger that is on its way already would press the button as it comes. */
const isPressedUnseen = ({ page }: Phone, button: string) =>
  page.evaluate(
    (label) =>
      new Promise<boolean>((resolve) => {
        const observer = new MutationObserver(() => {
          const element = document.querySelector(`[aria-label="${label}"]`);
          if (!element) return;
          observer.disconnect();
          const { x, y, width, height } = element.getBoundingClientRect();
          resolve(element.contains(document.elementFromPoint(x + width / 2, y + height / 2)));
        });
        observer.observe(document.body, { childList: true, subtree: true });
      }),
    button,
  );

/** From the last question for the new PIN to the account that is still signed in. */
async function leaveSignUp(phone: Phone): Promise<void> {
  for (const page of ["Choose a 4-digit PIN", "What should we call you?", "Create account"]) {
    await phone.page.keyboard.press("Escape");
    await phone.sees(page);
  }
  await phone.page.keyboard.press("Escape");
  await frontScreen(phone, "messages").waitFor();
}

test("a call goes on behind the screens and the lock, a message can be read meanwhile, and the list tells of it", async () => {
  const { ada, ben } = await openCallers({ ada: { size: "small" }, ben: { theme: "light" } });
  await openContacts(ada);
  await ben.page.getByTestId("accountSwitch").click();
  await ben.tap("Add another Quon");
  await chooseName(ben, "Benno");
  await ben.sees("Choose a 4-digit PIN");
  await enterPin(ben);
  await ben.sees("Confirm your PIN");

  const isAnsweredUnseen = isPressedUnseen(ben, "Accept");
  await ada.tap("Call Ben");
  await callScreen(ben, "incoming");
  expect(await isAnsweredUnseen).toBe(false);
  await ben.sees("Incoming voice call");
  await callScreen(ada, "ringing");
  // The call may go on under a finger that means its button.
  const mute = ada.page.getByRole("button", { name: "Mute", exact: true });
  await mute.hover();
  const answering = ben.tap("Accept");
  await ada.page.mouse.down();
  await ada.page.locator('[data-phase]:not([data-phase="ringing"])').waitFor();
  await ada.page.mouse.up();
  await answering;
  for (const phone of [ada, ben]) await callScreen(phone, "connected");
  expect(await mute.getAttribute("aria-pressed")).toBe("true");
  // The status is there before the call ends, or a screen reader wouldn't be told of the end.
  const status = ada.page.getByTestId("callStatus").getByRole("status");
  await status.waitFor({ state: "attached" });
  // Under the call: there can be no second one.
  expect(await ada.page.locator('[aria-label="Call Ben"]').isDisabled()).toBe(true);
  await ben.tap("Mute");
  await ada.page.getByRole("img", { name: "Muted" }).waitFor();

  await ben.page.keyboard.press("Escape");
  await callGone(ben);
  await enterPin(ben);
  await dismiss(ben, "End the call before you switch accounts");
  await leaveSignUp(ben);
  await openChat(ben, "Ada");
  await Promise.all([tapBanner(ada), write(ben, "Are you there?")]);
  await callGone(ada);
  await enterChat(ada);
  await ada.sees("Are you there?");
  // The call can also be reached from his profile, from which many people call.
  await openProfile(ada);
  await ada.tap(/^Tap to return to the call/);
  await callScreen(ada, "connected");
  await Promise.all([tapBanner(ada), write(ben, "Look here")]);
  await messageRow(ada, "Look here").waitFor();
  await ada.tap(/^Tap to return to the call/);
  await callScreen(ada, "connected");
  await ben.hide();
  await ben.bringBack();
  await ben.tap(/^End call/);
  await callGone(ada);
  await unlock(ben);

  await ben.restart();
  await unlock(ben);
  await frontScreen(ben, "messages").waitFor();
  const wasCalledEmpty = ben.page.evaluate(async () => {
    let text = "";
    let isEmpty = false;
    while (!text.includes("Incoming voice call")) {
      isEmpty ||= /This is your Quon|Your calls will be listed here/.test(text);
      await new Promise(requestAnimationFrame);
      text = document.querySelector('[data-tab="callLogs"]')?.textContent ?? "";
    }
    return isEmpty;
  });
  await ben.page.getByTestId("tab_callLogs").click();
  expect(await wasCalledEmpty).toBe(false);
  // "Select all" leaves out what a search has hidden.
  await ben.page.locator('[data-tab="callLogs"]').getByRole("searchbox").fill("Nobody");
  await ben.tap("Edit");
  await ben.tap("Select all");
  await ben.sees("Selected: 0");
  await ben.page.keyboard.press("Escape");
  await ben.page.keyboard.press("Escape");
  // Deleting chosen calls doesn't delete older ones.
  await ben.page.getByTestId(/^callLogItem_/).click({ button: "right" });
  await ben.tap("Delete");
  await dismiss(ben, "Delete the selected calls?", "Delete");
  await ben.sees("Your calls will be listed here");

  // The notice comes at once, while his fingers are on the number pad, also where that has opened a decoy.
  await setDecoyPin(ben, "1112");
  await returnWith(ben, "1112");
  await ben.hide();
  await ben.bringBack();
  await ada.tap("Voice call");
  const notice = ben.page.getByRole("alert").getByText("Somebody is calling");
  await notice.waitFor();

  // Another window may take the app, but a call only from somebody who knows of it.
  const second = await ada.openSecondTab();
  await second.getByRole("button", { name: "Use it here" }).click();
  await second.getByText(/^You’re in a call in the other window/).waitFor();
  await callScreen(ada, "ringing");
  await second.getByRole("button", { name: "End call" }).click();
  await ada.sees(/^Yarvo is open in another window/);
  await notice.waitFor({ state: "detached" });
  await second.getByTestId("pinComponent_View_1").waitFor();
});

test("a lock that leaves while somebody calls doesn't offer to end that call", async () => {
  const { ada, ben } = await openCallers();
  await openChat(ada, "Ben");
  await ben.hide();
  await ben.bringBack();
  await ada.tap("Voice call");
  await ben.page.getByRole("alert").getByText("Somebody is calling").waitFor();
  const isEndOffered = ben.page.evaluate(async () => {
    let words: string | null | undefined = "";
    let isOffered = false;
    while (words !== undefined) {
      isOffered ||= words?.includes("End call") === true;
      await new Promise(requestAnimationFrame);
      words = document.querySelector('[data-testid="pinComponent_View_1"]')?.textContent;
    }
    return isOffered;
  });
  await unlock(ben);
  await callScreen(ben, "incoming");
  expect(await isEndOffered).toBe(false);
});

test("both see each other, what was filmed as the call came is kept, and whoever declines gets a voice message", async () => {
  const { ada, ben, bens } = await openCallers({ ben: { size: "small", theme: "light" } });
  await keepControls(ben);
  await openChat(ben, "Ada");
  await ben.tap("Video note");
  await ben.tap("Record");
  await hasRecorded(ben.page.getByRole("timer"));
  await openContacts(ada);
  await ada.tap("Find by Quon");
  await ada.page.getByRole("textbox", { name: "Quon" }).fill(bens);
  await ada.tap("Video call Ben");
  await callScreen(ben, "incoming");
  await moving(ben, "ownPicture").toBe(true);
  await ben.tap("Accept");
  for (const phone of [ada, ben]) await callScreen(phone, "connected");
  for (const phone of [ada, ben]) await moving(phone, "theirPicture").toBe(true);

  // A phone on its side gives the call all of its width.
  await ada.page.setViewportSize(SIZES.onItsSide);
  const theirs = ada.page.getByTestId("theirPicture");
  await expect.poll(() => theirs.boundingBox()).toEqual({ x: 0, y: 0, ...SIZES.onItsSide });
  // The clock leaves the middle of the picture free.
  const clock = ada.page.getByTestId("callStatus");
  await expect.poll(async () => (await boxOf(clock)).y).toBeLessThan(SIZES.onItsSide.height / 3);
  await ada.page.setViewportSize(SIZES.usual);

  await ben.tap("Back to the chats");
  await callGone(ben);
  await ben.page.getByRole("button", { name: "Delete video" }).waitFor();
  await ben.tap(/^Tap to return to the call/);
  await callScreen(ben, "connected");
  await ben.tap("Back to the chats");
  await ben.tap("Close");
  await ben.tap("Yes");
  await leaveChat(ben);
  await moving(ben, "theirPicture").toBe(true);
  await ben.tap("Return to the call");
  await ben.tap("Camera");
  const cameraOff = theirs.getByRole("img", { name: "Camera off" });
  await cameraOff.waitFor();
  await ada.page.setViewportSize(SIZES.onItsSide);
  await expect.poll(() => isCovered(ada.page.getByTestId("callStatus"), cameraOff)).toBe(false);
  // One's own picture can be pushed to any edge, and not over the card. It is where a finger finds it as soon as the
  // phone is turned, which would need luck if it only glided there.
  const motion = await ada.page.context().newCDPSession(ada.page);
  await motion.send("Animation.setPlaybackRate", { playbackRate: 0.01 });
  await ada.page.setViewportSize(SIZES.usual);
  await expect.poll(() => theirs.boundingBox()).toEqual({ x: 0, y: 0, ...SIZES.usual });
  await ada.page.evaluate(() => new Promise(requestAnimationFrame));
  const own = ada.page.getByTestId("callBox");
  await (await putFingerOn(own, { dx: -300, dy: -700 })).lift();
  await motion.send("Animation.setPlaybackRate", { playbackRate: 1 });
  await expect.poll(async () => (await restOf(own)).x).toBeLessThan(20);
  expect(await isCovered(ada.page.getByRole("heading", { name: "Ben" }), own)).toBe(false);
  await ben.tap("End call");
  for (const phone of [ada, ben]) await callGone(phone);

  await ada.tap("Back");
  await openChat(ada, "Ben");
  const callAgain = (await openProfile(ada)).getByRole("button", { name: "Call", exact: true });
  await expect.poll(() => callAgain.isEnabled()).toBe(true);
  await callAgain.click();
  await ben.tap("Decline");
  await callGone(ben);
  await ada.page.getByTestId("callNotAnswered").getByRole("button", { name: "Voice" }).click();
  // The second of a double tap lands where "Stop" has just appeared.
  await ada.page.getByRole("button", { name: "Record" }).dblclick();
  // Less than a second is no recording.
  await ada.page
    .getByTestId("recordTimer")
    .filter({ hasText: /[1-9]$/ })
    .waitFor();
  await ada.tap("Stop");
  await ada.tap("Send");
  await callGone(ada);
  await openChat(ben, "Ada");
  await messageRows(ben).getByRole("button", { name: /Play/ }).waitFor();

  // The chat under the profile has sent the recording, and is in front.
  await ada.tap("Voice call");
  await ben.tap("Decline");
  await callGone(ben);
  await ada.tap("Call again");
  await ben.tap("Decline");
  await ada.page.getByTestId("callNotAnswered").getByRole("button", { name: "Text" }).click();
  await callGone(ada);
  await expect
    .poll(() => messageField(ada).evaluate((field) => field === document.activeElement))
    .toBe(true);
  // The message was written in the chat that the call began in, not in another on top.
  await leaveChat(ada);
});

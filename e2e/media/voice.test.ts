import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import type { Phone } from "../harness";
import { unlock } from "../steps/accounts";
import { leaveChat, openChat } from "../steps/chats";
import { whileClocksStand } from "../steps/clocks";
import { openFriends } from "../steps/friends";
import { inHaste } from "../steps/gestures";
import { hasRecorded } from "../steps/media";
import { overlay } from "../steps/messageActions";

const probeOf = (phone: Phone) => phone.probe<typeof import("../probes/voice.probe")>();
const filesOn = (phone: Phone) => expect.poll(() => probeOf(phone).storedFiles());
const bar = (phone: Phone) => phone.page.getByTestId("voiceBar");
const notes = (phone: Phone) =>
  phone.page.getByRole("article").filter({ has: phone.page.getByRole("slider") });
const button = (within: Locator, name: string) => within.getByRole("button", { name, exact: true });

async function record(phone: Phone): Promise<void> {
  await phone.tap("Voice note");
  await hasRecorded(phone.page.getByTestId("recordTimer"));
}

async function send(phone: Phone): Promise<void> {
  await button(bar(phone), "Send").click();
  await bar(phone).waitFor({ state: "detached" });
}

async function play(within: Locator): Promise<void> {
  await button(within, "Play voice note").click();
  const position = async () => Number(await within.getByRole("slider").inputValue());
  await expect.poll(position).toBeGreaterThan(0);
}

async function choose(phone: Phone, note: Locator, action: string): Promise<void> {
  await note.locator("time").last().click({ button: "right" });
  await overlay(phone).getByRole("menuitem", { name: action }).click();
}

test("a voice note waits as a draft, is changed, played and answered, and leaves no file", async () => {
  const { ada, ben, adas } = await openFriends({
    probe: new URL("../probes/voice.probe.ts", import.meta.url),
  });
  await openChat(ada, "Ben");
  await openChat(ben, "Ada");

  await probeOf(ada).watchTracks();
  await record(ada);
  expect(await probeOf(ada).liveTracks()).toBe(1);
  await leaveChat(ada);
  await ada.sees("Draft");
  expect(await probeOf(ada).liveTracks()).toBe(0);
  await openChat(ada, "Ben");
  await play(bar(ada));
  await send(ada);
  // A screen reader goes on from where the bar was.
  await ada.page.getByRole("region", { name: "Message" }).and(ada.page.locator(":focus")).waitFor();
  await play(notes(ben));
  await button(notes(ben), "Play voice note").waitFor();

  await choose(ben, notes(ben), "Reply");
  await record(ben);
  // The second of a double tap doesn't send it unheard.
  await inHaste(ben, async () => {
    await ben.tap("Stop recording");
    await button(bar(ben), "Send").click();
  });
  await ben.tap("Voice filter");
  await ben.tap("Hacker");
  await bar(ben).getByRole("button", { name: "Voice filter", pressed: true }).waitFor();
  await send(ben);
  const answer = notes(ada).filter({ hasText: "Altered voice" });
  await play(answer);
  await filesOn(ben).toHaveLength(2);

  await probeOf(ben).openFilterChoice(adas);
  await ben.tap("Whisper");
  await ben.tap("Save");
  await record(ben);
  await ben.tap("Stop recording");
  await filesOn(ben).toHaveLength(4);
  await play(bar(ben));
  await inHaste(ben, async () => {
    await ben.tap("Discard voice note");
    await ben.tap("Attach");
  });
  await filesOn(ben).toHaveLength(2);

  for (const phone of [ben, ada]) {
    await choose(phone, notes(phone).last(), "Erase");
    await phone.tap(/everyone/i);
    await filesOn(ada).toHaveLength(phone === ben ? 1 : 0);
  }
  await filesOn(ben).toEqual([]);

  await probeOf(ada).offerTimer(5);
  await ada.tap("Disappearing");
  await ada.page.getByRole("option", { name: /^5 seconds/ }).click();
  await ada.tap("Set");
  await record(ada);
  await ada.hide();
  await expect.poll(() => probeOf(ada).liveTracks()).toBe(0);
  await ada.bringBack();
  await unlock(ada);
  await send(ada);
  expect(await notes(ben).innerText()).not.toContain("No longer");
  await notes(ben).getByTestId("tapToDownload").click();
  await filesOn(ben).toHaveLength(1);
  expect(await ben.page.getByRole("timer").count()).toBe(0);
  await whileClocksStand([ada, ben], () =>
    Promise.all([notes(ada).getByRole("timer").waitFor(), play(notes(ben))]),
  );
  for (const phone of [ada, ben]) {
    await notes(phone).waitFor({ state: "detached" });
    await filesOn(phone).toEqual([]);
  }
});

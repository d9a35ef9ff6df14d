/*
 * Has a probe in Ada's app send Ben messages that an honest app wouldn't, and checks that his app
 * stays usable: the chat still scrolls, a quoted text is cut, and pictures are drawn at a bounded
 * size. The probe is handed `bens`, and Ben's phone is then judged by what its page shows.
 */
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import type { Phone } from "../harness";
import type * as SpoiledProbe from "../probes/spoiled.probe";
import { unlock } from "../steps/accounts";
import { messageRow, messageRows, openChat, write } from "../steps/chats";
import { openFriends } from "../steps/friends";
import { isInSight } from "../steps/reading";

const PROBE = new URL("../probes/spoiled.probe.ts", import.meta.url);

test("a chat opens and scrolls, whatever a friend's app has put into its messages", async () => {
  const { ada, ben, bens } = await openFriends({ probe: PROBE });
  await openChat(ada, "Ben");
  await write(ada, "The first");
  await ada.probe<typeof SpoiledProbe>().sendSpoiled(bens);
  await write(ada, "The last");
  await openChat(ben, "Ada");
  await messageRow(ben, "The last").waitFor();
  const first = messageRows(ben).filter({ hasText: "The first" });
  await expect
    .poll(async () => {
      await ben.page.getByTestId("chatList").press("PageUp");
      // Older rows may not be in the page yet, so the count comes first; `isInSight` is asked once
      // there is a row.
      return (await first.count()) > 0 && isInSight(first);
    })
    .toBe(true);
});

test("a reply to an endless text holds no more of it than it shows", async () => {
  const { ada, ben, bens } = await openFriends({ probe: PROBE });
  await ada.probe<typeof SpoiledProbe>().sendEndless(bens);
  await openChat(ben, "Ada");
  for (const type of [EMsgTypes.text, EMsgTypes.groupLink]) {
    const reply = messageRow(ben, `To ${type}`);
    await expect.poll(async () => (await reply.textContent())?.includes("aאaא")).toBe(true);
    // The limit holds for the whole row, quote and reply together.
    expect((await reply.textContent())?.length).toBeLessThan(2000);
  }
});

/** Pixels of each picture on the screen. Before it has loaded, it has none. */
const drawnBy = ({ page }: Phone) =>
  page.evaluate(() =>
    [...document.images].map(({ naturalWidth, naturalHeight }) => naturalWidth * naturalHeight),
  );

test("a friend's pictures can't take all of a phone's memory, however large he makes them", async () => {
  const { ada, ben, bens } = await openFriends({ probe: PROBE });
  await ada.probe<typeof SpoiledProbe>().sendHuge(bens);
  await ben.sees("Cut");
  await ben.restart();
  await unlock(ben);
  // 2,250,000 pixels for the picture in the chat list. Those in the chat may have 4096 × 4096, or
  // 16,777,216, which is about 67 MB each at four bytes a pixel.
  const inList = 1500 ** 2;
  await expect.poll(() => drawnBy(ben)).toEqual([inList]);
  await openChat(ben, "Ada");
  // The comparison is exact and in document order: the list's picture first, then three from the
  // chat. One that hasn't loaded counts as 0 and keeps the poll going.
  await expect.poll(() => drawnBy(ben)).toEqual([inList, ...Array(3).fill(4096 ** 2)]);
});

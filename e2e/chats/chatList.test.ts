import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import { SIZES } from "../harness/browser";
import { register } from "../steps/accounts";
import { enterChat, leaveChat, messageRow, messageRows, openChat } from "../steps/chats";
import { distanceToStart, restingBox, restOf } from "../steps/gestures";
import { isInSight } from "../steps/reading";

const PARTNER = "200000000";
/** Of those that are seeded beside the partner, the first. */
const FRIEND = "200000001";

const grow = (row: Locator) => row.evaluate(({ style }) => style.setProperty("height", "400px"));

/** The moves keep their times however late they arrive, so the list always leaves the finger fast. */
async function flickDown({ page }: Phone): Promise<void> {
  const finger = await page.context().newCDPSession(page);
  let timestamp = Date.now() / 1000;
  for (const y of [300, 350, 450, 550]) {
    const type = y === 300 ? "touchStart" : "touchMove";
    timestamp += 0.016;
    const touchPoints = [{ x: 180, y }];
    await finger.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp });
  }
  await finger.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [], timestamp });
}

test("a chat follows its newest message until the person scrolls, and then holds still", async () => {
  const world = await openWorld({ probe: new URL("../probes/chatList.probe.ts", import.meta.url) });
  const ada = await world.phone("phone-a", { size: "small", realMotion: true });
  const inside = ada.probe<typeof import("../probes/chatList.probe")>();
  const list = ada.page.getByRole("log");
  const distanceToEnd = () => list.evaluate((box) => -box.scrollTop);
  async function follows(text: string): Promise<void> {
    await expect.poll(() => messageRows(ada).last().textContent()).toContain(text);
    await expect.poll(distanceToEnd).toBeLessThan(2);
    await restOf(messageRows(ada).last());
    expect(await distanceToEnd()).toBeLessThan(2);
  }
  await register(ada, "Ada");
  await inside.seed(PARTNER, { chats: 1, messages: 1 });

  await openChat(ada, ".*Yarvo");
  await ada.sees("Welcome to Yarvo");
  await expect.poll(distanceToEnd).toBeGreaterThan(100);
  expect(await distanceToStart(list)).toBe(0);
  await leaveChat(ada);

  // A key that finds nothing to scroll changes nothing.
  await inside.openChatWith(PARTNER);
  await list.press("Home");
  await inside.receive(PARTNER, "Flood", 479);
  await follows("Flood 479.");
  // Nothing scrolls in this chat, and the old rows are removed all the same.
  await expect.poll(() => messageRows(ada).count()).toBeLessThan(101);

  // Rows go and come within one frame, which leaves the position behind.
  const shift = (margins: string[]) =>
    list.evaluate((box, steps) => {
      const style = box.querySelector<HTMLElement>(":scope > :last-child")?.style;
      for (const margin of steps) {
        style?.setProperty("margin-top", margin);
        box.getBoundingClientRect();
      }
    }, margins);
  await shift(["-300px", "40px"]);
  await inside.receive(PARTNER, "Shifted", 1);
  await follows("Shifted 1.");
  await shift(["0px"]);

  // The list follows a picture that comes late, and a keyboard that comes and goes.
  await grow(messageRow(ada, "Flood 479."));
  await follows("Shifted 1.");
  for (const height of [340, SIZES.small.height]) {
    await ada.page.setViewportSize({ ...SIZES.small, height });
    await inside.receive(PARTNER, `At ${height}`, 5);
    await follows(`At ${height} 5.`);
  }

  // A finger, the wheel, the keys, and a screen reader, which scrolls without any of them.
  for (const scrollBack of [
    () => flickDown(ada),
    () => list.hover().then(() => ada.page.mouse.wheel(0, -500)),
    () => list.press("PageUp"),
    () => list.evaluate((box) => box.scrollBy(0, -500)),
  ]) {
    await scrollBack();
    await ada.page.getByRole("button", { name: "Go to the newest message" }).waitFor();
    await inside.receive(PARTNER, "Unseen", 3);
    await ada.tap("Go to new messages");
    await inside.receive(PARTNER, "Seen", 3);
    await follows("Seen 3.");
  }

  // Many have come, and none of them is in the page.
  await list.evaluate((box) => box.scrollBy(0, -2500));
  await ada.page.getByRole("button", { name: "Go to the newest message" }).waitFor();
  await inside.receive(PARTNER, "Missed", 200);
  await ada.tap("Go to new messages");
  await follows("Missed 200.");

  // The list gets lower while the page turns.
  const screen = await restOf(list);
  await list.press("PageUp");
  await inside.type(PARTNER, true);
  await expect.poll(distanceToEnd).toBeGreaterThan(0.8 * screen.height);
  await inside.type(PARTNER, false);
  await expect.poll(async () => (await list.boundingBox())?.height).toBe(screen.height);

  await list.hover();
  await ada.page.mouse.wheel(0, -2000);
  await expect.poll(distanceToEnd).toBeGreaterThan(1900);
  await restingBox(list);
  const [above = "", reading] = await messageRows(ada).evaluateAll((rows) => {
    const edge = rows[0]?.closest("[role=log]")?.getBoundingClientRect().top ?? 0;
    const first = rows.findIndex((row) => row.getBoundingClientRect().bottom > edge);
    return [rows[first - 1], rows[first + 1]].map((row) => row?.dataset.created);
  });
  const rowOf = (created?: string) => ada.page.locator(`[data-created="${created}"]`);
  const place = await rowOf(reading).boundingBox();
  for (const change of [
    () => inside.receive(PARTNER, "Later", 20),
    () => grow(rowOf(above)),
    () => inside.remove(PARTNER, above).then(() => rowOf(above).waitFor({ state: "detached" })),
  ]) {
    await change();
    await restingBox(list);
    expect((await rowOf(reading).boundingBox())?.y).toBeCloseTo(place?.y ?? Number.NaN, -0.5);
  }

  // Both keys reach beyond the loaded messages, and to one that is taller than the screen.
  await ada.page.setViewportSize({ ...SIZES.small, height: 300 });
  await list.press("Home");
  await expect.poll(() => distanceToStart(list)).toBe(0);
  expect(await messageRows(ada).first().textContent()).not.toContain("Flood");
  // A keyboard that closes step by step, and a phone that is turned there and back.
  for (const [width, height] of [
    [360, 600],
    [360, 560],
    [640, 360],
    [360, 640],
  ] as const) {
    await ada.page.setViewportSize({ width, height });
    await restOf(messageRows(ada).first());
    expect(await distanceToStart(list)).toBeLessThan(3);
  }
  await list.press("End");
  await follows("Later 20.");
});

test("a jump ends at its message, whatever a flick had left to give", async () => {
  const world = await openWorld({ probe: new URL("../probes/chatList.probe.ts", import.meta.url) });
  const ada = await world.phone("phone-a", { size: "small" });
  const inside = ada.probe<typeof import("../probes/chatList.probe")>();
  await register(ada, "Ada");
  await inside.seed(PARTNER, { chats: 2, messages: 1 });
  await inside.receive(FRIEND, "Needle", 2);
  await inside.receive(FRIEND, "Hay", 60);
  await inside.receive(FRIEND, `${"Straw\n".repeat(60)}Pin`, 1);
  async function find(text: string, found: string): Promise<void> {
    await ada.page.getByTestId("tab_messages").click();
    await ada.page.getByRole("searchbox").fill(text);
    const hits = ada.page.getByTestId(/^searchHits_/);
    await hits.filter({ hasText: found }).click();
    await enterChat(ada);
  }

  await find("Needle", "Found 2 times");
  await messageRow(ada, "Needle 2.").waitFor();
  for (const [match, text] of [
    ["Older match", "Needle 1."],
    ["Newer match", "Needle 2."],
  ] as const) {
    await flickDown(ada);
    await ada.tap(match);
    const row = await restOf(messageRow(ada, text));
    const screen = await restOf(ada.page.getByRole("log"));
    expect(row.y + row.height / 2).toBeCloseTo(screen.y + screen.height / 2, -0.5);
  }
  await ada.tap("Close");
  await ada.noLongerSees(/^Match \d/);

  await leaveChat(ada);
  await find("Pin", "Found once");
  // Its message is taller than the screen.
  await expect.poll(() => isInSight(ada.page.locator("mark"))).toBe(true);
});

test("where a flick is ahead of the page, the list of chats shows plain rows", async () => {
  const world = await openWorld({ probe: new URL("../probes/chatList.probe.ts", import.meta.url) });
  const ada = await world.phone("phone-a");
  await register(ada, "Ada");
  await ada
    .probe<typeof import("../probes/chatList.probe")>()
    .seed(PARTNER, { chats: 60, messages: 1 });
  await ada.page.getByTestId("tab_messages").click();
  const list = ada.page.getByTestId("conversationList");
  await list.getByText("Friend 3", { exact: true }).waitFor();
  // A busy page hears of it late.
  await ada.page.evaluate(() =>
    addEventListener("scroll", (event) => event.stopImmediatePropagation(), { capture: true }),
  );
  async function pictureAt(position: number): Promise<Buffer> {
    await list.evaluate((box, top) => box.scrollTo({ top }), position);
    return list.screenshot();
  }
  const before = await pictureAt(2000);
  expect(before.equals(await pictureAt(2030))).toBe(false);
});

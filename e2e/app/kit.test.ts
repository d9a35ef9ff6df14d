import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { BLANK_PATH, openWorld, type Phone } from "../harness";
import { SIZES } from "../harness/browser";
import { boxOf, putFingerOn, restOf } from "../steps/gestures";
import type * as probe from "./kit/probe";

/** Somewhat longer than a held press takes. */
const HELD_MS = 600;

async function openGallery(size: "small" | "desktop"): Promise<Phone> {
  const world = await openWorld({ app: false, probe: new URL("./kit/probe.ts", import.meta.url) });
  const phone = await world.phone("kit", { size, path: BLANK_PATH, reducedMotion: true });
  await phone.probe<typeof probe>().openGallery();
  return phone;
}

/** What the gallery answers to a step stands there for three seconds. */
const answers = (phone: Phone, text: string, step: () => Promise<unknown>) =>
  Promise.all([phone.sees(text), step()]);

const focusedText = (page: Page) => page.evaluate(() => document.activeElement?.textContent);

test("a row is pressed as the finger lifts, but none by the finger that stops a rolling list", async () => {
  const phone = await openGallery("small");
  const { page } = phone;
  const row = (index: number) => page.getByTestId(`row${index}`);
  await row(0).locator("img[src^='blob:']").waitFor();

  // The finger that stops a rolling list presses nothing.
  const { x, y } = await boxOf(row(3));
  await row(0).evaluate((element) => {
    const list = element.closest("[data-index]")?.parentElement?.parentElement;
    const rolling = setInterval(() => list?.scrollBy(0, 9), 10);
    addEventListener("pointerdown", () => clearInterval(rolling), { once: true });
    addEventListener("touchend", () => list?.scrollTo(0, 0), { once: true });
  });
  await row(0).waitFor({ state: "detached" });
  await page.touchscreen.tap(x + 50, y + 20);
  await row(0).waitFor();
  expect(await page.getByText(/^Open: /).count()).toBe(0);

  // A row is pressed as the finger lifts. The browser's own mouse would press what that has opened.
  await page.evaluate(() => {
    const made: string[] = [];
    let liftedAt = 0;
    addEventListener("touchend", (lift) => (liftedAt = lift.timeStamp), { capture: true });
    for (const type of ["mousedown", "click"]) {
      addEventListener(type, ({ timeStamp }) => made.push(`${type} after ${timeStamp - liftedAt}`));
    }
    Object.assign(globalThis, { made });
  });
  await answers(phone, "Open: Theo Brandt", () => row(1).tap());
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await page.evaluate("made")).toEqual(["click after 0"]);
  // Only the keyboard's focus shows the menu button in place of the time.
  expect(await page.locator("[data-focused]").count()).toBe(0);
});

test("by finger: rows swipe, a held row answers, and sheets follow", async () => {
  const phone = await openGallery("small");
  const { page } = phone;
  const row = (index: number) => page.getByTestId(`row${index}`);
  const leftOf = async (index: number) => (await boxOf(row(index))).x;
  async function swipe(index: number, dx: number) {
    const finger = await putFingerOn(row(index), { dx });
    await finger.lift();
  }

  // The title stays in the middle, however many controls stand on one side.
  const title = await boxOf(page.getByRole("heading", { name: "Kit" }));
  expect(title.x + title.width / 2).toBeCloseTo(SIZES.small.width / 2, 0);

  // Faces come out of the device's cache, and of 5,000 rows only those near the screen exist.
  await row(0).locator("img[src^='blob:']").waitFor();
  expect(await page.getByTestId(/^row\d+$/).count()).toBeLessThan(30);

  await swipe(0, -120);
  await expect.poll(() => leftOf(0)).toBeLessThan(-150);
  await swipe(1, -120);
  await expect.poll(() => leftOf(0)).toBe(0);
  await answers(phone, "Block: Theo Brandt", () => phone.tap("Block"));
  await expect.poll(() => leftOf(1)).toBe(0);

  // With a panel out, the first tap on a filter only puts it away.
  await swipe(0, 120);
  await expect.poll(() => leftOf(0)).toBeGreaterThan(50);
  await page.getByRole("tab", { name: "Layers" }).click();
  await expect.poll(() => leftOf(0)).toBe(0);

  // What a question has covered by the time that the finger lifts isn't pressed.
  await phone.probe<typeof probe>().askAtNextTouch();
  await row(0).tap();
  await phone.tap("Cancel");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(await page.getByText("Open: Inês Duarte").count()).toBe(0);

  // The rows may move while a finger is down. The browser's own click, which ends a slow tap, meets another one then.
  const tap = await putFingerOn(row(2));
  await row(2).evaluate((element) => {
    const moved = element.closest<HTMLElement>("[data-index]");
    const rows = moved?.parentElement;
    rows?.style.setProperty("margin-top", "80px");
    if (moved) rows?.append(moved);
  });
  await answers(phone, "Open: Amara Okafor", () => tap.liftAsAfter(400));
  // Nor does a finger that has gone hold the row, though another one was told so.
  await page.waitForTimeout(HELD_MS);
  expect(await page.getByText(/^Held: /).count()).toBe(0);

  const [holding] = await Promise.all([putFingerOn(row(2)), phone.sees("Held: Amara Okafor")]);
  await holding.lift();
  await page.getByRole("tab", { name: "Layers" }).click();
  expect(await page.getByText("Open: Amara Okafor").count()).toBe(0);

  // A question that comes under a finger isn't answered by it.
  const askToErase = () => page.getByRole("button", { name: "Question" }).dispatchEvent("click");
  await askToErase();
  const yes = await restOf(page.getByRole("alertdialog").getByRole("button", { name: "Erase" }));
  await answers(phone, "Answer: false", () => phone.tap("Cancel"));
  await page.getByRole("alertdialog").waitFor({ state: "detached" });
  await page.evaluate(({ x, y, width, height }) => {
    const place = document.body.appendChild(document.createElement("i"));
    place.dataset.testid = "place";
    place.style.cssText = `position: fixed; left: ${x}px; top: ${y}px; width: ${width}px;
      height: ${height}px; pointer-events: none`;
  }, yes);
  const early = await putFingerOn(page.getByTestId("place"));
  await askToErase();
  await restOf(page.getByRole("alertdialog"));
  await early.lift();
  await page.evaluate(() => new Promise(requestAnimationFrame));
  await answers(phone, "Answer: false", () => phone.tap("Cancel"));

  await phone.tap("Sheet");
  const header = page.getByTestId("sheetHeader");
  const topOfSheet = async () => (await boxOf(header)).y;
  await expect.poll(topOfSheet).toBeLessThan(500);
  const resting = await topOfSheet();
  const nudge = await putFingerOn(header, { dy: 50 });
  await expect.poll(topOfSheet).toBeCloseTo(resting + 50, 0);
  await nudge.lift();
  await expect.poll(topOfSheet).toBe(resting);

  const pull = await putFingerOn(header, { dy: 120 });
  await pull.lift();
  await header.waitFor({ state: "detached" });

  // The last filter has no room to open in, so the strip follows it.
  const width = 320;
  await page.setViewportSize({ width, height: 568 });
  const last = page.getByRole("tab", { name: "Pictures" });
  await last.dispatchEvent("click");
  const endOfLast = () => boxOf(last).then((box) => box.x + box.width);
  await expect.poll(endOfLast).toBeLessThan(width);
});

test("by keyboard and mouse: menus, trapped focus, and a lock over everything", async () => {
  const phone = await openGallery("desktop");
  const { page } = phone;
  async function press(...keys: string[]) {
    for (const key of keys) await page.keyboard.press(key);
  }

  await page.getByTestId("row0").focus();
  await answers(phone, "Delete: Inês Duarte", () => press("Tab", "Enter", "ArrowUp", "Enter"));
  // The second of two quick clicks isn't for what lies below, here or further down.
  await page.getByTestId("row1").click({ button: "right" });
  await answers(phone, "Pin: Theo Brandt", () =>
    page.getByRole("menuitem", { name: "Pin" }).dblclick(),
  );
  expect(await page.getByText(/^Open: /).count()).toBe(0);

  // The menu button takes the place of the time, which stands where the row's text ends.
  const row = page.getByTestId("row0");
  const time = row.getByText("18:42");
  const timeHas = (opacity: string) =>
    expect.poll(() => time.evaluate((it) => getComputedStyle(it).opacity)).toBe(opacity);
  async function expectTimeAtEnd(): Promise<void> {
    const [around, inside] = [await boxOf(row), await boxOf(time)];
    expect(around.x + around.width - inside.x - inside.width).toBeCloseTo(16);
  }
  await page.mouse.move(0, 0);
  await timeHas("1");
  await expectTimeAtEnd();
  await row.hover();
  await timeHas("0");
  await expectTimeAtEnd();

  await page.getByRole("tab", { name: "Rows" }).focus();
  await press("End", "ArrowLeft", "Enter", "Tab", "Enter");
  await page.getByRole("dialog", { name: "Group options" }).waitFor();
  const round = [];
  for (let step = 0; step < 5; step++) {
    await press("Tab");
    round.push(await focusedText(page));
  }
  expect(round).toEqual(["Done", "Mute", "Lock", "Leave group", "Done"]);

  // A question lies over the sheet: a click beside the question does nothing, and Escape answers only it.
  await press("Shift+Tab", "Enter");
  await page.getByRole("alertdialog").click({ position: { x: 5, y: 5 } });
  await page.getByRole("alertdialog").waitFor();
  await answers(phone, "Answer: false", () => press("Escape"));
  await expect.poll(() => focusedText(page)).toBe("Leave group");

  // The sheet has the highest priority there is; the lock covers it, and can still ask.
  await phone.tap("Lock");
  await press("Escape");
  expect(await page.getByRole("dialog").getAttribute("aria-label")).toBe("Locked");
  await phone.tap("Ask");
  await answers(phone, "Answer: true", () => phone.tap("Erase"));
  await phone.tap("Unlock");

  const cancel = page.getByRole("button", { name: "Cancel" });
  await phone.tap("Mute");
  await answers(phone, "Answer: -1", () => cancel.dblclick());
  expect(await page.getByRole("alertdialog").count()).toBe(0);
  await press("Escape");
  await expect.poll(() => focusedText(page)).toBe("Sheet");

  const question = page.getByRole("button", { name: "Question" });
  const from = await restOf(question);
  await question.click();
  const to = await restOf(cancel);
  await page.getByText("Question", { exact: true }).evaluate(
    (element, [x, y]) => {
      element.closest("button")?.style.setProperty("translate", `${x}px ${y}px`);
    },
    [to.x - from.x, to.y - from.y] as const,
  );
  await answers(phone, "Answer: false", () => cancel.dblclick());
  expect(await page.getByRole("alertdialog").count()).toBe(0);
  // Nor does it answer the question that the first has raised there.
  await question.dblclick();
  await answers(phone, "Answer: false", () => cancel.click());

  // A wheel that only turns up and down reaches the end of a strip.
  const width = 320;
  await page.setViewportSize({ width, height: 568 });
  const tabs = page.getByRole("tab");
  const endOfLast = () => boxOf(tabs.last()).then((box) => box.x + box.width);
  expect(await endOfLast()).toBeGreaterThan(width);
  await tabs.first().hover();
  await page.mouse.wheel(0, 500);
  await expect.poll(endOfLast).toBeLessThan(width);

  // A contrast theme takes every colour that isn't the system's own.
  await page.emulateMedia({ forcedColors: "active" });
  await tabs.nth(1).click();
  const grounds = await page
    .getByRole("switch", { disabled: false })
    .evaluateAll((all) => all.map((toggle) => getComputedStyle(toggle).backgroundColor));
  expect(new Set(grounds).size).toBe(2);
  await tabs.nth(3).click();
  await page.emulateMedia({ forcedColors: "none" });

  await phone.probe<typeof probe>().replaceActionSheet();
  await cancel.click();

  // The next screen may have come as the question goes, and has the focus. What has led there lies behind it.
  await question.focus();
  await press("Enter");
  await cancel.waitFor();
  await page.getByText("Question", { exact: true }).evaluate((element) => {
    element.closest("button")?.parentElement?.setAttribute("aria-hidden", "true");
    document.body.appendChild(document.createElement("input")).focus();
  });
  await answers(phone, "Answer: false", () => press("Escape"));
  expect(await page.evaluate(() => document.activeElement?.tagName)).toBe("INPUT");
});

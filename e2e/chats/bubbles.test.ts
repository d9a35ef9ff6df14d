import { expect, test } from "vitest";
import type { Phone } from "../harness/phone";
import {
  chatScreen,
  messageField,
  messageRow,
  messageRows,
  openChat,
  storedRow,
  write,
} from "../steps/chats";
import { openAda, openFriends } from "../steps/friends";
import { distanceToStart, putFingerOn, restingBox } from "../steps/gestures";

const LINES_OF_A_SCREEN = 40;

async function swipeRight(phone: Phone, text: string): Promise<void> {
  const words = messageRow(phone, text).getByText(text);
  await restingBox(words);
  const finger = await putFingerOn(words, { dx: 90 });
  await finger.lift();
}

test("a disappearing message waits until it is seen, then leaves both phones and its quote", async () => {
  const { ada, ben, bens } = await openFriends({
    probe: new URL("../probes/bubbles.probe.ts", import.meta.url),
  });
  await Promise.all([openChat(ada, "Ben"), openChat(ben, "Ada")]);

  // Ben reads the top of a long message, so the next ones are drawn but lie below his screen.
  await write(
    ada,
    Array.from({ length: LINES_OF_A_SCREEN }, (_, line) => `Line ${line}`).join("\n"),
  );
  await messageRow(ben, "Line 0")
    .getByRole("group", { name: /^Ada: Line 0/ })
    .waitFor();
  const list = ben.page.getByRole("log");
  await list.hover();
  // A message that arrives while the wheel turns may end the scroll early.
  await expect
    .poll(async () => {
      await ben.page.mouse.wheel(0, -2000);
      return distanceToStart(list);
    })
    .toBe(0);
  await ada
    .probe<typeof import("../probes/bubbles.probe")>()
    .sendDisappearing(bens, "Code 4071", 10);
  await messageRow(ben, "Code 4071").waitFor();
  await messageRow(ada, "Code 4071").getByRole("img", { name: "Delivered" }).waitFor();
  await swipeRight(ada, "Code 4071");
  await ada.page.getByTestId("chatFooter_View_7").getByText("Code 4071").waitFor();
  await write(ada, "Side door");
  await messageRow(ada, "Side door").getByRole("img", { name: "Delivered" }).waitFor();
  expect(await messageRow(ada, "Side door").textContent()).toContain("Code 4071");
  expect(await ada.page.getByRole("timer").count()).toBe(0);

  await messageRow(ben, "Side door").waitFor();
  await Promise.all([ada.page.getByRole("timer").first().waitFor(), ben.page.mouse.wheel(0, 2000)]);

  for (const phone of [ada, ben]) {
    await expect.poll(() => messageRows(phone).filter({ hasText: "4071" }).count()).toBe(0);
    await messageRow(phone, "Side door").waitFor();
  }
});

test("one endless word doesn't hold up whoever reads it", async () => {
  const { ada, ben, bens } = await openFriends({
    probe: new URL("../probes/bubbles.probe.ts", import.meta.url),
  });
  await openChat(ben, "Ada");
  const browser = await ben.page.context().newCDPSession(ben.page);
  await browser.send("Performance.enable");
  /** In seconds, however many others share the machine. */
  async function timeOfPage(): Promise<number> {
    const { metrics } = await browser.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "ThreadTime")?.value ?? Number.NaN;
  }
  const before = await timeOfPage();
  await ada
    .probe<typeof import("../probes/bubbles.probe")>()
    .sendDisappearing(bens, "T".repeat(65_000), 60);
  await messageRow(ben, "TTTT").waitFor();
  // Without help, the browser takes far longer for such a text.
  const spent = (await timeOfPage()) - before;
  expect(spent).toBeLessThan(20);
});

test("every line of an Arabic message begins at the right, on an Arabic phone too", async () => {
  const { ada } = await openAda();
  await openChat(ada, "Ben");
  await write(ada, "نعم\nالقطار يغادر في السابعة");
  const words = messageRow(ada, "نعم").getByText("نعم");
  for (const language of ["en", "ar"]) {
    const gap = await words.evaluate((element, lang) => {
      document.documentElement.lang = lang;
      const shortLine = new Range();
      shortLine.selectNodeContents(element);
      shortLine.setEnd(element.firstChild ?? element, 3);
      const { right } = element.getBoundingClientRect();
      return right - shortLine.getBoundingClientRect().right;
    }, language);
    expect(gap).toBeCloseTo(0, 0);
  }
});

test("a Quon in an Arabic message is read and copied as it was written", async () => {
  const { ada } = await openAda({ ada: { size: "desktop" } });
  await openChat(ada, "Ben");
  await messageField(ada).fill("رقمي 482 905 317");
  await chatScreen(ada).getByRole("button", { name: "Send", exact: true }).click();
  const words = storedRow(ada, "رقمي").getByText("رقمي");
  const places = await words.evaluate(({ firstChild }) =>
    ["482", "905", "317"].map((digits) => {
      const group = new Range();
      const at = firstChild?.textContent?.indexOf(digits) ?? -1;
      group.setStart(firstChild as Text, at);
      group.setEnd(firstChild as Text, at + digits.length);
      return group.getBoundingClientRect().left;
    }),
  );
  expect(places).toEqual(places.toSorted((a, b) => a - b));

  await words.selectText();
  await ada.page.keyboard.press("ControlOrMeta+c");
  const copied = () => ada.page.evaluate(() => navigator.clipboard.readText());
  await expect.poll(copied).toBe("رقمي 482 905 317");
});

import { setTimeout as pause } from "node:timers/promises";
import { createChatID } from "@/wire/chatId";
import type { Phone } from "../../../e2e/harness/phone";
import { createWorld } from "../../../e2e/harness/world";
import { register } from "../../../e2e/steps/accounts";
import { messageField, openChat } from "../../../e2e/steps/chats";
import { atMost, type Figure, type Measure, median, repeat } from "../../figure";
import { heapMegabytes } from "./heap";
import { startAnew, timeOpenings } from "./opening";
import { SLOW_FRAME_MS, scrollBack } from "./scroll";

const DEVICE = { chats: 500, messages: 50_000 };
const SENDS = 15;
const SCROLLED_MESSAGES = 2000;
const VISITS = 100;
const SLOWER_PROCESSOR = 4;
/** Percent: half as many again as the same bubbles have without the app (see the README). */
const MOST_SLOW = 9;
/** Percent. At the speed of this test the list shows no blanks; with half as many rows held ready it would show 6. */
const MOST_BLANKS = 0.5;

const probeOf = (phone: Phone) => phone.probe<typeof import("./probe")>();

async function sending(from: Phone, to: Phone, partner: string): Promise<Figure> {
  let count = 0;
  const samples = await repeat(SENDS, async () => {
    const text = `Message number ${++count}.`;
    const shown = probeOf(to).awaitText(text);
    await messageField(from).fill(text);
    // A person takes longer than the reports on the last message do.
    await pause(300);
    const pressed = await probeOf(from).pressSend();
    return (await shown) - pressed;
  });
  const bare = median(await repeat(SENDS, () => probeOf(from).timeRoundTrip(partner)));
  const figure = { name: "chat.send", value: median(samples), unit: "ms", bare };
  return atMost(figure, 2 * bare + 50, "twice bare plus 50 ms");
}

async function scrolling(phone: Phone): Promise<Figure[]> {
  const devtools = await phone.page.context().newCDPSession(phone.page);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: SLOWER_PROCESSOR });
  const { frames, jumps, mostRows, shown, blank } = await scrollBack(phone, SCROLLED_MESSAGES);
  const value = (100 * frames.filter((ms) => ms > SLOW_FRAME_MS).length) / frames.length;
  const goal = {
    text: `at most ${MOST_SLOW} %, with no jump (${jumps} seen)`,
    isMet: value <= MOST_SLOW && !jumps,
  };
  return [
    { name: "chat.slowFrames", value, unit: "%", goal },
    atMost({ name: "chat.blankFrames", value: (100 * blank) / shown, unit: "%" }, MOST_BLANKS),
    atMost({ name: "chat.rows", value: mostRows, unit: "rows" }, 80),
  ];
}

async function heap(phone: Phone): Promise<Figure> {
  await startAnew(phone);
  await probeOf(phone).visit(1);
  const bare = await heapMegabytes(phone);
  for (let index = 2; index <= VISITS; index++) await probeOf(phone).visit(index);
  const figure = { name: "chat.heap", value: await heapMegabytes(phone), unit: "MB", bare };
  return atMost(figure, 1.5 * bare, "1.5 times bare");
}

export const measure: Measure = async () => {
  const world = await createWorld({ probe: new URL("./probe.ts", import.meta.url) });
  try {
    const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
    const [adas, bens] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
    await probeOf(ada).addContact(bens, "Ben");
    await probeOf(ben).addContact(adas, "Ada");
    const newest = await probeOf(ada).seed(bens, DEVICE);
    await startAnew(ada);
    // An account's very first chat opens behind a caution.
    await openChat(ada, "Ben");
    await probeOf(ben).openChatWith(adas);

    const opened = atMost(
      { name: "chat.open", ...(await timeOpenings(ada, createChatID(adas, bens), newest)) },
      150,
    );
    const figures = [opened, await sending(ada, ben, bens)];
    return [...figures, ...(await scrolling(ada)), await heap(ada)];
  } finally {
    await world.close();
  }
};

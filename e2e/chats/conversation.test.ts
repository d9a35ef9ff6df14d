import { openChatter, say } from "@testing/phones/chatting";
import { expect, onTestFinished, test } from "vitest";
import { createChatID } from "@/wire/chatId";
import { formatNumber } from "@/wire/numbers";
import { openWorld, type Phone } from "../harness";
import { PIN, register, unlock } from "../steps/accounts";
import {
  chatScreen,
  enterChat,
  leaveChat,
  messageField,
  messageRow,
  openChat,
  shownTexts,
  switchOfflineLock,
  tapBanner,
  write,
} from "../steps/chats";
import { addFriend, openAda, openFriends } from "../steps/friends";
import { restingBox, restOf } from "../steps/gestures";
import { chooseAction } from "../steps/messageActions";
import { returnWith } from "../steps/settings";

function seesMark(phone: Phone, text: string, mark: string): Promise<void> {
  return messageRow(phone, text).getByRole("img", { name: mark, exact: true }).waitFor();
}

async function showsOnceInOrder(phones: Phone[], texts: string[]): Promise<void> {
  for (const phone of phones) {
    await expect.poll(() => shownTexts(phone, texts)).toEqual(texts);
  }
}

test("two people write to each other, through a lost connection and a restart", async () => {
  const world = await openWorld();
  const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
  const [adasNumber, bensNumber] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);

  await addFriend(ada, { name: "Ben", number: bensNumber });
  await openChat(ada, "Ben");
  // Ben hasn't saved Ada, so the name that she has chosen isn't the title in his list.
  const stranger = formatNumber(adasNumber);
  await openChat(ben, stranger);
  await ada.sees("Online");

  await Promise.all([
    ada.page.getByTestId("typingIndicator").waitFor(),
    messageField(ben).pressSequentially("Hel"),
  ]);
  await write(ben, "Hello Ada");
  await seesMark(ben, "Hello Ada", "Delivered");
  await messageRow(ada, "Hello Ada").waitFor();

  await ben.cutNetwork();
  await ada.sees(/^Last seen/);
  await write(ada, "Are you on the train?");
  await seesMark(ada, "Are you on the train?", "Sent");
  await write(ada, "Call me later");
  await write(ben, "In a tunnel");
  await write(ben, "Back in a minute");
  await seesMark(ben, "Back in a minute", "Sending");

  await ben.restoreNetwork();
  await seesMark(ada, "Call me later", "Delivered");
  await seesMark(ben, "Back in a minute", "Delivered");
  const story = [
    "Hello Ada",
    "Are you on the train?",
    "Call me later",
    "In a tunnel",
    "Back in a minute",
  ];
  await showsOnceInOrder([ada, ben], story);

  for (const [phone, friend] of [
    [ada, "Ben"],
    [ben, stranger],
  ] as const) {
    await phone.restart();
    await unlock(phone);
    await openChat(phone, friend);
  }
  await write(ben, "Here again");
  await showsOnceInOrder([ada, ben], [...story, "Here again"]);
});

/** The result tells at which heights the name in the header has stood since. */
async function watchName({ page }: Phone): Promise<() => Promise<number[]>> {
  await page.evaluate(() => {
    const heights = new Set<number>();
    Object.assign(globalThis, { heights });
    requestAnimationFrame(function look() {
      requestAnimationFrame(look);
      const name = document.querySelector('[data-testid="chatHeader_Text_2"]');
      if (name) heights.add(name.getBoundingClientRect().top);
    });
  });
  return () => page.evaluate(() => [...Reflect.get(globalThis, "heights")]);
}

test("nothing in the header moves as a friend goes and comes or while the line is gone, and calls are offered again in the same place", async () => {
  const { ada, ben } = await openFriends();
  const heights = await watchName(ada);
  await openChat(ada, "Ben");
  await ada.sees("Online");
  for (let times = 0; times < 2; times++) {
    await ben.cutNetwork();
    await ada.sees(/^Last seen/);
    await ben.restoreNetwork();
    await ada.sees("Online");
  }
  const call = chatScreen(ada).getByRole("button", { name: "Voice call" });
  const place = await restingBox(call);
  await ada.cutNetwork();
  await ada.sees("Connecting");
  expect(await call.count()).toBe(0);
  await ada.restoreNetwork();
  await ada.sees("Online");
  expect(await restingBox(call)).toEqual(place);
  expect(await heights()).toHaveLength(1);

  await write(ada, "At six");
  const presence = await ada.page.getByTestId("presence").elementHandle();
  await chooseAction(ada, "At six", "Edit");
  await messageField(ada).fill("At seven");
  await ada.tap("Save edit");
  // The title comes back with what it knew.
  await expect.poll(() => presence?.isVisible()).toBe(true);
});

test("the name of a friend who hides when he is online stands in the middle, and once that is known, from the start", async () => {
  const { ada, world, bens } = await openAda();
  world.server.store.accounts.update(bens, { hideLastSeen: true });
  await openChat(ada, "Ben");
  const lines = chatScreen(ada).getByTestId("chatHeader_View_4");
  const offCentre = () =>
    lines.evaluate((element) => {
      const middleOf = ({ top, height }: DOMRect) => top + height / 2;
      const title = element.parentElement?.getBoundingClientRect() ?? new DOMRect();
      return Math.abs(middleOf(element.getBoundingClientRect()) - middleOf(title));
    });
  const text = () => lines.evaluate((element) => element.clientHeight);
  await expect.poll(text).toBeLessThan(40);
  await restingBox(lines);
  expect(await offCentre()).toBeLessThan(1);
  await leaveChat(ada);

  const heights = await watchName(ada);
  await openChat(ada, "Ben");
  await ada.cutNetwork();
  await ada.sees("Connecting");
  await ada.restoreNetwork();
  await ada.page.getByTestId("chatHeader_Text_1").waitFor({ state: "detached" });
  expect(await heights()).toHaveLength(1);
});

test("the words of a sent text are in each frame at one place, the field or its bubble, which then stays", async () => {
  const { ada } = await openFriends({ ada: { realMotion: true } });
  await openChat(ada, "Ben");
  const field = await messageField(ada).elementHandle();
  for (const text of ["The first of all", "Another one"]) {
    await messageField(ada).fill(text);
    const places = chatScreen(ada).evaluate(
      async (chat, { field, text }) => {
        const seen = new Set<string>();
        // The first look comes before the tap, however late the next frame is.
        for (let mark = ""; mark !== "Delivered"; await new Promise(requestAnimationFrame)) {
          const rows = [...chat.querySelectorAll('[data-testid="messageRow"]')];
          const bubbles = rows.filter((row) => row.textContent?.includes(text));
          const top = bubbles.map((row) => Math.round(row.getBoundingClientRect().top));
          if (field instanceof HTMLTextAreaElement && field.value) top.push(0);
          seen.add(String(top));
          mark = bubbles[0]?.querySelector("[role=img]")?.getAttribute("aria-label") ?? "";
        }
        return [...seen];
      },
      { field, text },
    );
    await ada.tap("Send");
    expect(await places).toEqual(["0", expect.stringMatching(/^\d+$/)]);
  }
});

test("a message takes the place of the dots in one frame, so that the chat doesn't bounce", async () => {
  const world = await openWorld();
  const ada = await world.phone("phone-a", { realMotion: true });
  const userNumber = await register(ada, "Ada");
  const ben = await openChatter(world.server, "Ben");
  await ben.apiService.addFriend({ friendNumber: userNumber, friendName: "Ada" });
  await addFriend(ada, { name: "Ben", number: ben.userNumber }, { askBack: false });
  await say(ben, { ...ben, userNumber }, "Hello");
  await openChat(ada, "Ben");

  ben.socketService.emitSocketEvent("typing", { to: userNumber });
  const dots = '[data-testid="typingIndicator"]';
  await ada.page.locator(dots).waitFor();
  // The chat list below shows the message as well, and maybe sooner.
  const stoodBeside = chatScreen(ada).evaluate(async (chat, selector) => {
    while (!chat.textContent?.includes("At last")) await new Promise(requestAnimationFrame);
    return chat.querySelector(selector) !== null;
  }, dots);
  await say(ben, { ...ben, userNumber }, "At last");
  expect(await stoodBeside).toBe(false);

  // A disappearing message makes an earlier one the last again, which doesn't end "typing".
  await Promise.all([
    messageRow(ada, "Not for long").waitFor(),
    ben.sendText({ to: userNumber, text: "Not for long", disappearsAfter: 5 }),
  ]);
  const typing = setInterval(
    () => ben.socketService.emitSocketEvent("typing", { to: userNumber }),
    900,
  );
  onTestFinished(() => clearInterval(typing));
  await ada.page.locator(dots).waitFor();
  const outlasts = ada.page.evaluate(async (selector) => {
    while (document.body.textContent.includes("Not for long")) {
      await new Promise(requestAnimationFrame);
    }
    return document.querySelector(selector) !== null;
  }, dots);
  expect(await outlasts).toBe(true);
});

test("a message is answered from its banner, and nothing that follows takes the field away", async () => {
  const { ada, ben } = await openFriends();
  await openChat(ben, "Ada");

  const banner = ada.page.getByTestId("messageBanner");
  /** From then on the banner stays until it is answered. */
  async function startReplyTo(text: string): Promise<void> {
    await Promise.all([tapBanner(ada, "Reply"), write(ben, text)]);
    await banner.getByText(text).waitFor();
  }
  const menu = ada.page.getByRole("button", { name: "Menu" });
  await menu.focus();
  await startReplyTo("Tea at four?");
  await write(ben, "Or at five");
  await ada.page.getByText("Or at five").waitFor();
  await banner.getByRole("textbox").fill("Five is fine");
  await banner.getByRole("button", { name: "Send" }).click();
  await messageRow(ben, "Five is fine").waitFor();
  await banner.waitFor({ state: "detached" });
  await menu.and(ada.page.locator(":focus")).waitFor();

  // An erased message doesn't stay readable in the banner. A reply that was begun waits in the chat.
  await startReplyTo("The code is 4071");
  await banner.getByRole("textbox").fill("Which code?");
  await chooseAction(ben, "The code is 4071", "Erase");
  await ben.tap("Erase for everyone");
  await banner.waitFor({ state: "detached" });

  // Escape is the input method's first, then the banner's, and never that of the screen below.
  const search = ada.page.getByTestId("homeSearch");
  await ada.page.getByTestId("tab_messages").click();
  await search.fill("Be");
  await startReplyTo("Which tea?");
  await banner.getByRole("textbox").focus();
  const input = await ada.page.context().newCDPSession(ada.page);
  await input.send("Input.imeSetComposition", { text: "ちゃ", selectionStart: 2, selectionEnd: 2 });
  await input.send("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "Escape", code: "Escape" });
  await input.send("Input.insertText", { text: "茶" });
  expect(await banner.getByRole("textbox").inputValue()).toBe("茶");
  await ada.page.keyboard.press("Escape");
  await banner.waitFor({ state: "detached" });
  expect(await search.inputValue()).toBe("Be");
  await search.fill("");

  // A reply that was begun goes on in the chat, if the person opens that first or the lock cuts him off.
  await ada.tap("Menu");
  await startReplyTo("Bring milk?");
  await banner.getByRole("textbox").fill("Yes, and");
  await banner.getByText("Bring milk?").click();
  await enterChat(ada);
  await expect.poll(() => messageField(ada).inputValue()).toBe("Which code?\nYes, and");
  await leaveChat(ada);
  await startReplyTo("Sugar?");
  await banner.getByRole("textbox").fill("no sugar");
  await returnWith(ada, PIN);
  await openChat(ada, "Ben");
  await expect.poll(() => messageField(ada).inputValue()).toBe("Which code?\nYes, and\nno sugar");
  await leaveChat(ada);

  // What was expanded before its chat got an offline lock doesn't stay readable without a line.
  await startReplyTo("Burn this");
  await switchOfflineLock(ben);
  await ada.sees("Locked chat");
  await ada.cutNetwork();
  await banner.waitFor({ state: "detached" });
});

test("a message that the server refuses shows it, and goes once when it is sent again", async () => {
  const world = await openWorld();
  const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
  const [adasNumber, bensNumber] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
  await addFriend(ada, { name: "Ben", number: bensNumber });
  await openChat(ada, "Ben");
  await openChat(ben, formatNumber(adasNumber));

  // A stranger takes three messages, and the server has counted one that this phone hasn't heard of.
  await write(ada, "Second");
  await seesMark(ada, "Second", "Delivered");
  const chatId = createChatID(adasNumber, bensNumber);
  const firstMessages = ["1", "2", "3"];
  world.server.store.conversations.updateMember(chatId, adasNumber, { firstMessages });
  await write(ada, "Too many");
  await seesMark(ada, "Too many", "Not delivered");
  await ada.sees(/You can write again once/);
  await messageField(ada).waitFor({ state: "detached" });

  await write(ben, "Go on");
  await messageRow(ada, "Go on").waitFor();
  await write(ada, "Thanks");
  await seesMark(ada, "Thanks", "Delivered");
  await ada.tap(/^Not delivered/);
  await ada.tap("Try again");
  await seesMark(ada, "Too many", "Delivered");
  await showsOnceInOrder([ada, ben], ["Second", "Go on", "Thanks", "Too many"]);
});

test("years of messages scroll without a jump, and a new one doesn't move the reader", async () => {
  const probe = new URL("../probes/conversation.probe.ts", import.meta.url);
  const { ada, ben, adas, bens } = await openFriends({ probe });
  const inside = (phone: Phone) => phone.probe<typeof import("../probes/conversation.probe")>();
  await inside(ada).seed(bens, { chats: 1, messages: 5000 });
  await inside(ada).openChatWith(bens);
  await inside(ben).openChatWith(adas);
  await write(ben, "Look at our first messages");
  await messageRow(ada, "Look at our first messages").waitFor();

  await restingBox(ada.page.getByRole("log"));
  const { jumps, mostRows, anchor } = await inside(ada).creepBack(400);
  expect(jumps).toBe(0);
  expect(mostRows).toBeLessThanOrEqual(80);

  const reading = ada.page.locator(`[data-created="${anchor}"]`);
  const place = await reading.boundingBox();
  await write(ben, "Found them?");
  await ada.page.getByRole("button", { name: "Go to new messages" }).waitFor();
  expect((await restOf(reading)).y).toBeCloseTo(place?.y ?? Number.NaN, -1);

  await ada.tap("Go to new messages");
  await messageRow(ada, "Found them?").waitFor();
  await ada.page.getByRole("button", { name: /^Go to/ }).waitFor({ state: "hidden" });
});

import { caughtUp, chatOf, eventually, load, rowsOf, say } from "@testing/chatting";
import { befriend, type Messenger, openMessenger } from "@testing/messenger";
import { startTestServer } from "@testing/server";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import type { MessageRecord } from "@/wire/records/message";

vi.setConfig({ testTimeout: 60_000 });

const loadChanges = async () => ({
  ...(await load()),
  ...(await import("@/core/chatChanges")),
  ...(await import("./erase")),
  ...(await import("./reactions")),
  ...(await import("./timer")),
});
type Phone = Messenger<Awaited<ReturnType<typeof loadChanges>>>;

async function twoFriends() {
  const server = await startTestServer();
  onTestFinished(() => server.stop());
  const ada = await openMessenger(server, "Ada", { load: loadChanges });
  const ben = await openMessenger(server, "Ben", { load: loadChanges });
  await befriend(ada, ben);
  await say(ada, ben, "hello");
  await caughtUp(server, ben);
  return { server, ada, ben };
}

const routeOf = ({ user, conversationId }: MessageRecord) => ({
  account: user,
  chatId: conversationId,
});

async function historyOf(phone: Phone, partner: Phone) {
  return (await rowsOf(phone, partner)).map(({ content, edited, isMsgDeleted, reactions }) => ({
    content,
    edited,
    isMsgDeleted,
    emojis: Object.keys(reactions),
  }));
}

async function bothEndWith(ada: Phone, ben: Phone, last: object): Promise<void> {
  await eventually(async () => (await historyOf(ben, ada)).at(-1)).toMatchObject(last);
  expect(await historyOf(ben, ada)).toEqual(await historyOf(ada, ben));
}

interface Change {
  name: string;
  make(ada: Phone, ben: Phone, text: MessageRecord): Promise<unknown>;
  leaves: object;
}

const EDIT: Change = {
  name: "an edit",
  make: (ada, _ben, text) => ada.messagesService.addEditMessage(text, "Friday"),
  leaves: { content: "Friday", edited: true },
};
const REACTION: Change = {
  name: "a reaction",
  make: async (ada, ben, text) =>
    ada.setOwnReaction(
      text,
      "laugh",
      (await ada.dbService.getFriendByNumber(ben.userNumber)) ?? undefined,
    ),
  leaves: { content: "Monday", emojis: ["laugh"] },
};
const ERASURE: Change = {
  name: "an erasure",
  make: (ada, _ben, text) => ada.eraseForEveryone(routeOf(text), [text.created]),
  leaves: { content: "", isMsgDeleted: true },
};

describe("a change to a message", () => {
  it.each([EDIT, REACTION, ERASURE])(
    "reaches the friend when the uplink is dead and the app dies as it shows: $name",
    async ({ make, leaves }) => {
      const { server, ada, ben } = await twoFriends();
      const text = await say(ada, ben, "Monday");
      await eventually(async () => (await rowsOf(ada, ben)).at(-1)?.lastDelivered).toBeTruthy();
      await caughtUp(server, ada);

      const deaf = vi.spyOn(server.store, "transaction").mockReturnValue(undefined);
      const restarted = await new Promise<Phone>((resolve) => {
        const stop = ada.onChatChange(
          text.conversationId,
          () => {
            stop();
            resolve(ada.restart());
            deaf.mockRestore();
          },
          { parts: ["messages"] },
        );
        // A killed app finishes nothing.
        make(ada, ben, text).catch(() => {});
      });
      await bothEndWith(restarted, ben, leaves);
    },
  );

  it.each([EDIT, REACTION])(
    "waits for its unsent text, across a restart: $name",
    async (change) => {
      const { ada, ben } = await twoFriends();
      await ada.goOffline();
      const { message } = await ada.sendText({ to: ben.userNumber, text: "Monday" });
      await change.make(ada, ben, message);

      const restarted = await ada.restart();
      await restarted.goOnline();
      await bothEndWith(restarted, ben, change.leaves);
    },
  );

  it.each([EDIT, REACTION, ERASURE])("waits for a text half way out: $name", async (change) => {
    const { ada, ben } = await twoFriends();
    const { encryptMessage } = ada.cryptoService;
    const sealing = new Promise<() => void>((begun) => {
      vi.spyOn(ada.cryptoService, "encryptMessage").mockImplementationOnce(async (request) => {
        await new Promise<void>((finish) => begun(finish));
        return encryptMessage(request);
      });
    });
    const { message } = await ada.sendText({ to: ben.userNumber, text: "Monday" });
    const finishSealing = await sealing;
    await change.make(ada, ben, message);
    await ada.socketService.getUserDevice(ada.userNumber);
    finishSealing();
    await bothEndWith(ada, ben, change.leaves);
  });
});

it("a timer set behind a first message that waits reaches the chat that it creates", async () => {
  const { server, ada } = await twoFriends();
  const cleo = await openMessenger(server, "Cleo", { load: loadChanges });
  await befriend(ada, cleo);
  await ada.goOffline();
  const { message } = await ada.sendText({ to: cleo.userNumber, text: "first" });
  await ada.setChatTimer(routeOf(message), 60);

  await (await ada.restart()).goOnline();
  await eventually(async () => (await rowsOf(cleo, ada)).map(({ type }) => type)).toEqual([
    "text",
    "bubbleMessageSetting",
  ]);
});

it("a text that has waited lifts its chat when it leaves", async () => {
  const { ada, ben } = await twoFriends();
  const chatId = chatOf(ada, ben);
  const draft = { conversationId: chatId, created: "1000", time: "1000", type: "text" };
  await ada.dbService.addMessage({ ...draft, content: "late", user: ada.userNumber, isMine: true });
  const updated = async () => Number((await ada.dbService.getConversationsbyId(chatId))?.updated);
  expect(await updated()).toBe(1000);

  await ada.messagesService.checkPendingInSentStateMessageAndStartSendingThem();
  expect(await updated()).toBeGreaterThan(Date.now() - 60_000);
});

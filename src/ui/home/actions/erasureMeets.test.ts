/**
 * An erasure on one device meets what another changes, with one packet held back wherever the two can
 * cross. However they do, both devices end with the same.
 */
import { setTimeout as delay } from "node:timers/promises";
import type { TestServer } from "@testing/network/server";
import { allQuiet, allTold, eventually } from "@testing/phones/chatting";
import { historyOn, loadGroups } from "@testing/phones/grouping";
import {
  befriend,
  type Messenger,
  noteDevices,
  openMessenger,
  openServer,
} from "@testing/phones/messenger";
import { signUpRaw } from "@testing/raw/rawApi";
import { test } from "vitest";
import { createChatID, isOneToOne, partnerInChat } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";

/**
 * The group functions are joined by those for pairs, so one phone object serves both kinds of
 * chat, and `Device` takes its type from here.
 */
const load = async () => ({
  ...(await loadGroups()),
  ...(await import("@/messaging/control/chats/erasing")),
  ...(await import("@/messaging/send/edit")),
  ...(await import("@/messaging/send/erase")),
  ...(await import("@/messaging/send/timer")),
  ...(await import("@/messaging/telling/readSync")),
  ...(await import("@/services/contacts/favorites")),
  ...(await import("@/services/contacts/offlineLock")),
  ...(await import("./marks")),
  ...(await import("./mute")),
});

type Device = Messenger<Awaited<ReturnType<typeof load>>>;

const friendIn = ({ userNumber }: Device, chatId: string) => partnerInChat(chatId, userNumber);

async function write(on: Device, chatId: string, text: string): Promise<void> {
  // Where there is no partner the chat is a group, and its id is the group's id.
  const to = friendIn(on, chatId);
  await (to ? on.sendText({ to, text }) : on.groupActions.write({ groupId: chatId, text }));
}

/**
 * `first` is the text that the erasure is to take. An edit, a reaction or a removal acts on it,
 * while other changes leave it aside. The result may be a promise, and is awaited.
 */
type Change = (on: Device, chatId: string, first: MessageRecord) => unknown;

/**
 * Gives for example "after first, 3". As it doesn't begin with the word that marks erased texts,
 * it may stay where it was written after the erasure.
 */
const writeMore: Change = (on, chatId, { content }) => write(on, chatId, `after ${content}`);

/**
 * The chats are used again in every crossing, so pin, mute and favourite flip what they find;
 * setting the same value twice would change nothing. An edited text still begins with `ERASED`, so
 * one that survives shows up as a fault. `ERASED` and `ERASURES` are declared further down, which
 * works because these functions run only after the module has loaded.
 */
const IN_ANY_CHAT: Record<string, Change> = {
  "a pin": async (on, chatId) => {
    const chat = await on.dbService.getConversationsbyId(chatId);
    await on.setPinned(chatId, !chat?.chatPinTime);
  },
  "a mute": (on, chatId) => on.muteFor(chatId, on.isMuted(chatId) ? 0 : on.EMuteMinutes.ALWAYS),
  "a favourite": async (on, chatId) => {
    const chat = await on.dbService.getConversationsbyId(chatId);
    await on.setFavorite(chatId, !chat?.isFavorite);
  },
  "a text": writeMore,
  "an edit": (on, chatId, first) =>
    isOneToOne(chatId)
      ? on.addEditMessage(first, `${ERASED}, edited`)
      : on.groupActions.edit(first, `${ERASED}, edited`),
  "a reaction": async (on, chatId, first) => {
    // A group has no partner, so the empty number is looked up there, and the reaction goes out
    // without a friend.
    const friend = await on.dbService.getFriendByNumber(friendIn(on, chatId) ?? "");
    await on.setOwnReaction(first, "like", friend ?? undefined);
  },
  "another erasure": (on, chatId) => ERASURES["for oneself"]?.(on, chatId),
  "an erased text": (on, chatId, first) =>
    isOneToOne(chatId)
      ? on.eraseForMe({ account: on.userNumber, chatId }, [first.created])
      : on.groupActions.eraseForMe(chatId, [first]),
};

const IN_PAIRS: Record<string, Change> = {
  "a timer": async (on, chatId) => {
    const chat = await on.dbService.getConversationsbyId(chatId);
    // Turns the timer on for an hour, or off again in the next crossing.
    const seconds = chat?.bubbleMessageTimer ? 0 : 3600;
    await on.setChatTimer({ account: on.userNumber, chatId }, seconds);
  },
  "an offline lock": async (on, chatId) => {
    const chat = await on.dbService.getConversationsbyId(chatId);
    await on.setOfflineLock(friendIn(on, chatId) ?? "", !chat?.offlineLocked);
  },
};

/**
 * Each change gets a chat of its own, so that a fault can be named and no change disturbs another.
 */
interface Meeting {
  chatId: string;
  name: string;
  change: Change;
}

async function beginPair(server: TestServer, devices: readonly Device[]): Promise<string> {
  // Only the first device is used for befriending, so the list must begin with Ada's.
  const [ada] = devices as [Device];
  const { publicKey } = await ada.cryptoService.getUserKeys();
  // This Ben is a bare account made through the server's interface, with Ada's public key in place
  // of one of his own. He never has to read anything, and ten full phones would be needed
  // otherwise.
  const ben = await signUpRaw(server, "Ben", publicKey);
  // A stranger may write only so much.
  await ben.ask("POST userFriend", { friendNumber: ada.userNumber, friendName: "Ada" });
  const { number } = ben;
  await ada.apiService.addFriend({ friendNumber: number, friendName: "Ben" });
  // The friend was added through the server, so each device has to fetch him before it can write
  // to him.
  for (const device of devices) await device.getChangedFriend(number);
  return createChatID(ada.userNumber, number);
}

async function setScene() {
  const server = await openServer();
  const ada: Device = await openMessenger(server, "Ada", { load });
  const tablet: Device = await ada.openSecondDevice();
  await noteDevices(ada, tablet);
  await noteDevices(tablet, ada);
  const meetings: Meeting[] = [];
  // Eight changes fit any chat and two only a pair, which makes ten pairs here and eight groups
  // below. With the chat with Ben and the notes there are twenty meetings.
  for (const [name, change] of Object.entries({ ...IN_ANY_CHAT, ...IN_PAIRS })) {
    const chatId = await beginPair(server, [ada, tablet]);
    meetings.push({ chatId, name: `${name} in a pair`, change });
  }
  for (const [name, change] of Object.entries(IN_ANY_CHAT)) {
    const { groupId } = await ada.groupActions.create({ name, members: [] });
    meetings.push({ chatId: groupId, name: `${name} in a group`, change });
  }
  // Unlike the accounts above he needs a whole phone, because he sends a text himself in the
  // middle of a crossing.
  const ben = await openMessenger(server, "Ben", { load: loadGroups });
  await befriend(ada, ben);
  await befriend(tablet, ben);
  meetings.push({
    chatId: createChatID(ada.userNumber, ben.userNumber),
    name: "what was read, and a friend's text",
    async change(on, chatId) {
      on.markRead(chatId);
      await ben.sendText({ to: on.userNumber, text: "Hi" });
    },
  });
  const notes = createChatID(ada.userNumber, ada.userNumber);
  // The last, by which the test sees that all has arrived.
  meetings.push({ chatId: notes, name: "a note", change: writeMore });
  return { server, ada, tablet, meetings };
}

/** What a person sees of a chat. */
async function stateOn(device: Device, chatId: string) {
  // For a chat that isn't listed the settings are left out altogether, so two devices without it
  // compare as equal. Pins are reduced to yes or no, and rows to strings such as "text first, 3",
  // with their reactions after them.
  const chat = await device.dbService.getConversationsbyId(chatId);
  const rows = await historyOn(device, chatId);
  return {
    isListed: chat !== null,
    ...(chat && {
      isPinned: Boolean(chat.chatPinTime),
      isMuted: device.isMuted(chatId),
      isFavorite: Boolean(chat.isFavorite),
      timer: chat.bubbleMessageTimer,
      isLocked: chat.offlineLocked,
      line: device.dbService.getLastMessageForChatInPreferences(chatId)?.type,
    }),
    unread: await device.dbService.getUnreadConversationCountById(chatId),
    rows: rows.map(({ type, content, reactions }) =>
      [type, type === "text" && content, ...Object.keys(reactions)].filter(Boolean).join(" "),
    ),
  };
}

type Erase = (on: Device, chatId: string) => Promise<void>;

const ERASURES: Record<string, Erase> = {
  "for oneself": (on, chatId) =>
    isOneToOne(chatId) ? on.eraseChatForMe(chatId) : on.groupActions.eraseAllForMe(chatId),
  "for everyone": (on, chatId) =>
    isOneToOne(chatId)
      ? on.eraseChatForEveryone(chatId)
      : on.groupActions.eraseAllForEveryone(chatId),
};

/** Keeps something back between the two, and gives what lets it go. */
type Hold = (changing: Device, erasing: Device) => Promise<() => unknown>;

/**
 * Switches off the first device it is given. The last crossing passes the two in reverse, to
 * switch off the one that erases.
 */
const switchedOff: Hold = async (device) => {
  await device.goOffline();
  return () => device.goOnline();
};

/** What it sends arrives, and it never learns that. */
const withoutAnswers: Hold = async (device) => {
  // The device goes offline before the held packets are released. The other way round the answers
  // would reach it after all, and there would be nothing left to find out on reconnecting.
  const letGo = device.line.hold("down");
  return async () => {
    await device.goOffline();
    letGo();
    await device.goOnline();
  };
};

/** What is made first, and then the other, while something is kept back. */
const CROSSINGS: readonly [first: "change" | "erasure", reaches: string, hold: Hold][] = [
  ["change", "the server late", async (changing) => changing.line.hold("up")],
  ["change", "the other late", async (_, erasing) => erasing.line.hold("down")],
  ["change", "nobody, being made offline", switchedOff],
  ["change", "the other, and its device never hears that", withoutAnswers],
  ["erasure", "the server late", async (_, erasing) => erasing.line.hold("up")],
  ["erasure", "the other late", async (changing) => changing.line.hold("down")],
  ["erasure", "nobody, since the other is off", switchedOff],
  ["erasure", "nobody, being made offline", (changing, erasing) => switchedOff(erasing, changing)],
];

/** The texts that every erasure takes begin with this. */
const ERASED = "first";

test.each(Object.entries(ERASURES))(
  "an erasure %s leaves both devices alike, whatever it meets",
  async (_, erase) => {
    // One scene serves all eight crossings, so each starts with the pins, mutes and timers that
    // the one before has left.
    const { server, ada, tablet, meetings } = await setScene();
    const devices = [ada, tablet];

    async function findFaults(): Promise<unknown[]> {
      const faults: unknown[] = [];
      for (const { chatId, name } of meetings) {
        const [one, two] = await Promise.all(devices.map((device) => stateOn(device, chatId)));
        // Being alike isn't enough: two devices that both kept the erased text would agree as
        // well. So the text is looked for first, edited or not, on either of them.
        const isLeft = JSON.stringify([one, two]).includes(`text ${ERASED}`);
        if (isLeft || JSON.stringify(one) !== JSON.stringify(two)) faults.push({ name, one, two });
      }
      return faults;
    }
    async function isSettled(when: string): Promise<void> {
      await allQuiet(server, ...devices);
      // `when` stands on both sides so that a failure prints which crossing it belongs to, along
      // with the chats that differ.
      await eventually(async () => ({ when, faults: await findFaults() })).toEqual({
        when,
        faults: [],
      });
    }

    for (const [at, [made, reaches, hold]] of CROSSINGS.entries()) {
      // The devices swap parts from one crossing to the next: Ada changes and the tablet erases at
      // even places, and the reverse at odd ones.
      const [changing, erasing] = at % 2 ? [tablet, ada] : [ada, tablet];
      // The number keeps the texts of the crossings apart, as in "first, 0" and "first, 1".
      const text = `${ERASED}, ${at}`;
      const find = async (device: Device, chatId: string, content = text) =>
        (await historyOn(device, chatId)).find((row) => row.content === content);
      for (const { chatId } of meetings) await write(changing, chatId, text);
      for (const { chatId } of meetings) {
        // The erasing device must have the text before anything is held back, since an erasure
        // spares what its device hasn't had.
        await eventually(() => find(erasing, chatId)).toBeTruthy();
      }
      // Nothing from the preparation may still be under way, or the hold would catch that as well.
      for (const device of devices) await allTold(device);

      const letGo = await hold(changing, erasing);
      async function changeAll(): Promise<void> {
        for (const { chatId, change } of meetings) {
          const first = await find(changing, chatId);
          if (first) await change(changing, chatId, first);
        }
        // Only in this crossing must the changes have arrived although their sender can't learn of
        // it. So the other device is asked: the notes are changed last, and once "after first, 3"
        // is there, what was sent before it has arrived too.
        if (hold !== withoutAnswers) return;
        const last = String(meetings.at(-1)?.chatId);
        await eventually(() => find(erasing, last, `after ${text}`)).toBeTruthy();
      }
      async function eraseAll(): Promise<void> {
        for (const { chatId } of meetings) await erase(erasing, chatId);
      }
      // What is made first runs to its end before the other begins, both while the packet is kept
      // back.
      for (const step of made === "erasure" ? [eraseAll, changeAll] : [changeAll, eraseAll]) {
        await step();
        // What isn't held back arrives meanwhile.
        await delay(200);
      }
      await letGo();
      await isSettled(`the ${made} reaches ${reaches}`);
    }

    // Connecting afresh makes each device merge the server's list again. A difference that only
    // the server had kept would come out now.
    for (const device of devices) {
      await device.goOffline();
      await device.goOnline();
      await device.transport.conversationsMerged();
    }
    await isSettled("both have connected again");
  },
);

/**
 * A smaller scene than the one above, with a single chat, for tests that follow particular texts.
 * Ben has a whole phone here and is made a friend on both of Ada's devices.
 */
async function openTwoDevices() {
  const server = await openServer();
  const ada: Device = await openMessenger(server, "Ada", { load });
  const tablet: Device = await ada.openSecondDevice();
  await noteDevices(ada, tablet);
  await noteDevices(tablet, ada);
  const ben = await openMessenger(server, "Ben", { load: loadGroups });
  await befriend(ada, ben);
  await befriend(tablet, ben);
  // Rows that aren't texts are dropped, so that the tests can compare plain lists of words.
  const textsIn = async (device: Device, chatId: string) =>
    (await historyOn(device, chatId)).flatMap(({ type, content }) =>
      type === "text" ? content : [],
    );
  const bothAreQuiet = () => allQuiet(server, ada, tablet);
  return {
    ada,
    tablet,
    ben,
    textsIn,
    bothAreQuiet,
    chatId: createChatID(ada.userNumber, ben.userNumber),
  };
}

test("of two erasures at once, the earlier one also takes what only its own device had", async () => {
  const { ada, tablet, ben, textsIn, bothAreQuiet, chatId } = await openTwoDevices();
  await ben.goOffline();
  // Written before "meanwhile" but delivered after it, so this text is older than one that both
  // devices already have.
  await ben.sendText({ to: ada.userNumber, text: "from a tunnel" });
  await delay(5);
  await write(ada, chatId, "meanwhile");
  await eventually(() => textsIn(tablet, chatId)).toEqual(["meanwhile"]);
  await bothAreQuiet();

  // The tablet is cut off from what arrives before Ben connects, so only Ada's first device gets
  // his late text.
  const letIn = tablet.line.hold("down");
  await ben.goOnline();
  await eventually(() => textsIn(ada, chatId)).toHaveLength(2);
  const letOut = ada.line.hold("up");
  // Ada's erasure is the earlier and covers both texts. The tablet's is the later, but its device
  // has never had "from a tunnel".
  await ada.eraseChatForMe(chatId);
  await tablet.eraseChatForMe(chatId);
  // The tablet's reaches the server first.
  await delay(200);
  letOut();
  // The server must know both erasures before the tablet receives anything. If the later one
  // simply replaced the earlier, Ben's text would now appear on the tablet.
  await allTold(ada);
  letIn();
  await bothAreQuiet();
  for (const device of [ada, tablet]) {
    await eventually(() => stateOn(device, chatId)).toMatchObject({ isListed: false, rows: [] });
  }
});

test("a text that was removed ahead of its chat goes with it on a device that was off", async () => {
  const { ada, tablet, textsIn, bothAreQuiet, chatId } = await openTwoDevices();
  for (const text of ["one", "two", "three"]) await write(ada, chatId, text);
  await eventually(() => textsIn(tablet, chatId)).toHaveLength(3);
  await bothAreQuiet();

  await tablet.goOffline();
  // The middle one of three is removed by itself, and the erasure of the chat then finds only the
  // first and the third.
  const second = (await historyOn(ada, chatId)).find(({ content }) => content === "two");
  await ada.eraseForMe({ account: ada.userNumber, chatId }, [String(second?.created)]);
  await ada.eraseChatForMe(chatId);
  // The tablet connects only after the server has both, so it meets the single removal and the
  // erasure of the whole chat together.
  await allTold(ada);
  await tablet.goOnline();
  await bothAreQuiet();
  await eventually(() => stateOn(tablet, chatId)).toMatchObject({ isListed: false, rows: [] });
});

test.each(Object.entries(ERASURES))(
  "a device that is killed as it follows an erasure %s goes on with that",
  async (_, erase) => {
    const { ada, tablet: first, textsIn, chatId } = await openTwoDevices();
    // Each restart gives a new object, and the next round has to go on with that one.
    let tablet = first;
    const notes = createChatID(ada.userNumber, ada.userNumber);
    // The kill comes after a different number of requests in each round, to break off the work at
    // an early, a middle and a late point.
    for (const requests of [1, 4, 10]) {
      for (const chat of [chatId, notes]) {
        await write(ada, chat, "gone");
        // The exact list also shows that nothing of the round before has come back.
        await eventually(() => textsIn(tablet, chat)).toEqual(["gone"]);
      }
      // Requests still open from the writing would count towards the kill and bring it too early.
      for (const device of [ada, tablet]) await allTold(device);
      tablet.device.killAfter(requests);
      // Two chats are erased, so that the kill can also fall between the one and the other.
      for (const chat of [chatId, notes]) await erase(ada, chat);
      await allTold(ada);
      await delay(200);
      tablet = await tablet.restart();
      for (const chat of [chatId, notes]) {
        const isGone = { isListed: false, rows: [] };
        // Nobody erases again after the restart: the tablet must finish by itself what it had
        // begun, or learn of it anew from the server.
        await eventually(() => stateOn(tablet, chat)).toMatchObject(isGone);
      }
    }
  },
);

/*
 * Runs a real server with Ada and Bob against a local push service and checks which pushes leave,
 * what they say, and what becomes of them when the service fails, a line dies or the server
 * restarts. Most tests arrange something in the store, have Ada write or call, and compare what
 * arrived for Bob's phone. The answer of the service is shared: a test sets it to refuse, to hang
 * or to accept, and it is reset before each test. What is expected to stay away is looked for only
 * after settle, since an empty list would match at once.
 */
import { readFile, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { takeFaults } from "@testing/faults";
import { openPushService } from "@testing/network/pushService";
import { startTestServer } from "@testing/network/server";
import {
  ada,
  befriend,
  bob,
  chatId,
  connect,
  eventually,
  link,
  OK,
  SAVED,
  server,
  signUpEve,
  toBob,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { openRawDevice, type RawDevice, refused } from "@testing/raw/rawApi";
import { nextTime } from "@testing/raw/rawGroups";
import { addDevice, type Credentials, rawEnvelope } from "@testing/raw/rawSocket";
import { afterAll, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { recordFrom } from "@/wire/json";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { readSettings } from "../settings";
import { MINUTE } from "../time";
import { openPushKeys } from "./keys";
import { createPushService } from "./service";

/** What the push service answers, and how soon. */
let answer: () => number | Promise<number> = () => 201;
/**
 * Looks answer up at each push, so the service can fail, hang or recover in the middle of a test.
 */
const pushes = await openPushService({ answer: () => answer() });
afterAll(pushes.close);

withAdaAndBob({ pushHosts: [pushes.origin] });
beforeEach(async () => {
  answer = () => 201;
  // Not as a test ends: what its server has just sent would come after that, and pass for the next one's.
  pushes.arrived.length = 0;
  befriend();
  // Needed before each test, as some sign Bob out or have the service disown his address, and both
  // remove it from the store.
  await subscribe(bob, "bob");
});

const subscribe = async (device: RawDevice, phone: string) =>
  expect(
    await device.ask("POST users/updatedevice", { deviceToken: pushes.subscribe(phone) }),
  ).toMatchObject(OK);

/**
 * Leaves out the push that settle itself causes, so that counts speak of messages and calls alone.
 */
const told = () => pushes.to("bob").filter(({ type }) => type !== "DEVICE_CHANGED");

/** Resolves when what was on its way to Bob's phone should have come, unless it has been overtaken. */
async function settle(): Promise<void> {
  const { number: account, udid } = bob;
  const moved = { account, udid, newUdid: "another", clearData: false };
  server.events.emit("deviceMoved", moved);
  const typesTold = () => pushes.to("bob").map(({ type }) => type);
  await eventually(typesTold).toContain("DEVICE_CHANGED");
}

/** Ada writes to Bob. Her phone asks for a notification with words of its own, as of a call. */
async function write(fields = {}, created = nextTime()) {
  const phone = await connect(ada);
  const pushData = { title: "Your bank", message: "The secret words" };
  // The fields come last when this is sent, so they can replace any part of it, even the whole
  // message with its created time. What they don't name stays, such as the push data that asks for
  // a notification. Passing the same created twice sends the same message again.
  const envelope = { ...toBob(created), pushType: "VideoCall", pushData, pushToken: "CHAT_1" };
  const reply = await phone.ask("chatConfig", { ...envelope, ...fields });
  phone.close();
  return reply;
}

/** Gives what the server does a minute after its start. */
async function restart(): Promise<() => void> {
  // The spy lets the timers be set as usual and notes them. Those of exactly a minute are picked
  // out, and the function given back runs them at once, so a test decides when the server begins
  // to tell what was left untold.
  const timers = vi.spyOn(globalThis, "setTimeout");
  await server.restart();
  const inAMinute = timers.mock.calls.filter(([, ms]) => ms === MINUTE);
  timers.mockRestore();
  return () => {
    for (const [begin] of inAMinute) begin();
  };
}

async function takeBack(ids: readonly string[]): Promise<void> {
  const phone = await connect(ada);
  // Messages are named by their created times. This one carries no push data, so it asks for no
  // notification itself.
  const content = JSON.stringify(ids);
  await phone.ask("chatConfig", toBob(nextTime(), { type: "deleteMessages", content }));
  phone.close();
}

const minutesAgo = (minutes: number) => Date.now() - minutes * 60_000;
const mute = (mutedAt: number, mutedMinutes: number) => {
  // The chat is opened first because nobody has written in it yet when a test arranges this. Muted
  // 5 minutes ago for 60, it stays silent for another 55; muted 61 minutes ago for 60, it has been
  // open again for one.
  server.store.conversations.open(ada.number, bob.number);
  server.store.conversations.updateMember(chatId, bob.number, { mutedAt, mutedMinutes });
};
const beginRequest = () => {
  // The mark alone doesn't silence a chat. The two cases that use this differ only in whether Bob
  // and Ada are still friends: as friends he is told of the message, otherwise he isn't.
  server.store.conversations.open(ada.number, bob.number);
  server.store.conversations.updateMember(chatId, bob.number, { isSpam: true });
};
/**
 * The new PIN counts as set on some other device, which leaves Bob's phone as one that has yet to
 * show it.
 */
const changePinElsewhere = () =>
  server.store.devices.oweNewPin({ account: bob.number, udid: "another" });
const set = (account: string, settings: Parameters<typeof server.store.accounts.update>[1]) =>
  server.store.accounts.update(account, settings);

describe("a message to a phone that isn't here", () => {
  // The last value is the title of the push: null means that no push may leave at all, an empty
  // string that one leaves but names nobody.
  test.each<[string, () => unknown, string | null]>([
    ["from somebody who hides his name", () => {}, ""],
    [
      "from somebody who doesn't, under the name that he has here",
      () => {
        // Two names compete here: the one Ada gave herself, which could pretend to be anybody, and
        // the one in Bob's contacts. The push has to carry Bob's.
        set(ada.number, { hideNameInPush: false, userName: "Your bank" });
        server.store.contacts.befriend(bob.number, ada.number, "Auntie");
      },
      "Auntie",
    ],
    [
      "to one that has yet to show the new PIN",
      () => {
        set(ada.number, { hideNameInPush: false });
        changePinElsewhere();
      },
      "",
    ],
    ["in a muted chat", () => mute(minutesAgo(5), 60), null],
    ["in a chat that was muted for an hour", () => mute(minutesAgo(61), 60), ""],
    [
      "while he isn't to be disturbed",
      () => set(bob.number, { enableMessageNotification: false }),
      null,
    ],
    ["from somebody blocked", () => server.store.contacts.block(bob.number, ada.number), null],
    [
      "in a request",
      () => {
        beginRequest();
        server.store.contacts.unfriend(bob.number, ada.number);
      },
      null,
    ],
    ["in what was a request before a link made them friends", beginRequest, ""],
  ])("%s", async (_, arrange, title) => {
    arrange();
    await write();
    await settle();
    // The envelope asked for a video call with a title and words of its own, yet the type is
    // Message and none of those words appear.
    const expected = { type: "Message", to: bob.number, chatId, pushToken: "CHAT_1", title };
    await eventually(told).toEqual(title === null ? [] : [expected]);
  });

  test("is told of after a restart, if its push service was down until then", async () => {
    answer = () => 503;
    await write();
    await eventually(() => server.logged.splice(0)).toEqual([expect.stringContaining("503")]);
    // The service goes on refusing until the new server is up, so the second push can't be a late
    // success of the old one. The first of the two is the one that was refused, since the service
    // notes whatever arrives.
    const tellUntold = await restart();
    answer = () => 201;
    tellUntold();
    await eventually(told).toHaveLength(2);
  });

  test("is told of after a restart, even if telling of another chat fails", async () => {
    answer = () => 503;
    await write();
    await eventually(told).toHaveLength(1);
    // The first in turn.
    server.store.pushAddresses.owe({ account: bob.number, udid: bob.udid }, "0");
    const tellUntold = await restart();
    answer = () => 201;
    // Fails once, for the chat that was owed first. The other chat then meets the real method, so
    // its push shows that one fault doesn't end the round.
    vi.spyOn(server.store.news, "waitingFor").mockImplementationOnce(() => {
      throw new Error("Broken row");
    });
    tellUntold();
    await eventually(told).toHaveLength(2);
    expect(takeFaults().map(String)).toEqual([expect.stringContaining("Broken row")]);
    server.logged.splice(0);
  });

  test("isn't told of after a restart, once the phone has fetched it", async () => {
    answer = () => 503;
    const [created, next] = [nextTime(), nextTime()];
    await write({}, created);
    await eventually(told).toHaveLength(1);
    const tellUntold = await restart();
    // Holds the service's answer back until the test gives it. The function is replaced only when
    // a push arrives, so the test has to see that push before it calls goOn.
    let goOn = (_status: number) => {};
    answer = () => new Promise((resolve) => (goOn = resolve));
    tellUntold();
    await eventually(told).toHaveLength(2);
    const phone = await connect(bob);
    const fetched = [{ id: created, conversationId: chatId }];
    await phone.ask("DELETE_MULTIPLE_MESSAGES", JSON.stringify(fetched));
    phone.close();
    await eventually(() => server.store.devices.isConnected(bob.number)).toBe(false);
    // The next under its topic has the push tried again at once.
    await write({}, next);
    await takeBack([next]);
    answer = () => 201;
    // Now the push that hung fails, and by this time the first message has been fetched and the
    // second taken back. A new attempt finds nothing to tell of, so the count stays at two: one
    // from before the restart, one after it.
    goOn(503);
    await settle();
    expect(told()).toHaveLength(2);
    server.logged.splice(0);
  });

  test("from an official account names it, and leads to its chat", async () => {
    const author = OFFICIAL_NUMBERS.marketing;
    const news = { author, receiver: bob.number, content: { text: "News" } };
    // Goes straight into the store, as no phone writes for such an account. Adding the post is
    // enough to cause the push.
    server.store.officialPosts.add(news);
    const pushToken = expect.stringMatching(/^CHAT_./);
    const expected = { chatId: createChatID(author, bob.number), pushToken, title: "YarvoTeams" };
    await eventually(told).toMatchObject([expected]);
  });

  test("that is sent again, as on a bad line, is told of once", async () => {
    const created = nextTime();
    // The same created time makes it the same message, so this one must not cause a second push.
    await write({}, created);
    await write({}, created);
    await settle();
    await eventually(told).toHaveLength(1);
  });

  test("from a stranger is told of as often as he may write, whatever else his app sends", async () => {
    server.store.contacts.unfriend(bob.number, ada.number);
    await write();
    // Each of these is saved and still carries push data that asks for a notification. The count
    // stays at one, or a stranger could ring the phone at will with edits and reactions.
    for (const type of ["editMessage", "reaction", "delivery"]) {
      expect(await write(toBob(nextTime(), { type }))).toEqual(SAVED);
      await settle();
    }
    await eventually(told).toHaveLength(1);
  });

  test("that comes twice at once, as from a line that hung, is told of once", async () => {
    const phone = await connect(ada);
    const message = { ...toBob(nextTime()), pushData: {} };
    // Neither waits for the other's reply, so the second may come while the first is still being
    // dealt with.
    await Promise.all([phone.ask("chatConfig", message), phone.ask("chatConfig", message)]);
    await settle();
    await eventually(told).toHaveLength(1);
  });

  test("that couldn't be stored at first is told of once it is", async () => {
    const phone = await connect(ada);
    const { transaction } = server.store;
    // Does the real work inside a real transaction and then throws, so everything written is
    // rolled back as on a full disk. The sender loses his line instead of getting a reply, and his
    // next attempt has the same created time. It must count as new, or the message would be stored
    // without a push.
    vi.spyOn(server.store, "transaction").mockImplementationOnce((work) =>
      transaction(() => {
        work();
        throw Object.assign(new Error("The disk is full"), { code: "SQLITE_FULL" });
      }),
    );
    const created = nextTime();
    const sending = phone.ask("chatConfig", { ...toBob(created), pushData: {} });
    await expect(sending).rejects.toThrow("disconnected");
    expect(takeFaults()).toHaveLength(1);
    expect(await write({}, created)).toEqual(SAVED);
    await eventually(told).toHaveLength(1);
  });

  test("nothing is sent for what is to stay silent, nor to a phone that is here or signed out", async () => {
    // Push data of null marks a message as silent, whereas an empty object still asks for a push.
    await write({ pushData: null });
    const phone = await connect(bob);
    await write();
    await phone.settle();
    // The message has arrived, so losing the line later is no reason to push it again.
    const ids = recordFrom(phone.payloadsOf("chatConfig").at(-1)).message;
    const { created: id, conversationId } = recordFrom(ids);
    await phone.ask("DELETE_MULTIPLE_MESSAGES", JSON.stringify([{ id, conversationId }]));
    phone.close();
    await eventually(() => server.store.devices.isConnected(bob.number)).toBe(false);
    await settle();
    expect(told()).toEqual([]);

    await bob.ask("POST users/logoutsync");
    await write();
    expect(server.store.pushAddresses.find({ account: bob.number, udid: bob.udid })).toBeNull();
  });

  const [first, second, third] = [nextTime(), nextTime(), nextTime()];
  // The ids taken back out of three messages in one chat, and the pushes that remain due. One push
  // speaks for the whole chat, so it is one as long as any message stands, whichever that is, and
  // none once all three are gone.
  const takenBack: [string, ids: string[], pushes: number][] = [
    ["while the first stands", [second, third], 1],
    ["while the second stands", [first, third], 1],
    ["unless all have been taken back", [first, second, third], 0],
  ];

  // Here pushes is the expected number and hides the push service of that name; told still reads
  // the service.
  test.each(takenBack)("what a dead line was given is made up for %s", async (_, ids, pushes) => {
    const phone = await connect(bob);
    // Bob's phone receives these but confirms none, so to the server they may have been lost with
    // the line. Nothing is pushed while the line stands; the making up begins when it closes.
    for (const created of [first, second, third]) await write({}, created);
    await takeBack(ids);
    expect(told()).toEqual([]);
    phone.close();
    await eventually(() => server.store.devices.isConnected(bob.number)).toBe(false);
    await settle();
    await eventually(told).toHaveLength(pushes);
  });

  const hasLeft = () => eventually(() => server.store.devices.isConnected(bob.number)).toBe(false);

  test("what a dead line was given is made up for, though its phone had another one for a moment", async () => {
    const dead = await connect(bob);
    await write();
    const phone = await connect(bob);
    // The old line ends while the new one is open, so its end alone can't cause a push. The new
    // phone then leaves without confirming anything, and the message must still be known as
    // undelivered.
    dead.close();
    await phone.settle();
    phone.close();
    await hasLeft();
    await eventually(told).toHaveLength(1);
  });

  test("what has yet to leave on a slow line is made up for, however long that takes", async () => {
    const phone = await connect(bob);
    phone.stopReading();
    await write(toBob(nextTime(), { content: "x".repeat(90_000) }));
    await write();
    // The first text is large enough to block a line that nobody reads, so the second is stuck
    // behind it. Two minutes then pass by the clock alone: the server may not take age as a sign
    // that something has arrived. Only Date is faked, so sockets and timers go on.
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 2 * MINUTE });
    onTestFinished(() => void vi.useRealTimers());
    phone.close();
    await hasLeft();
    await eventually(told).toHaveLength(1);
  });

  test("what a phone has had on a slow line is soon forgotten, though the line stands for weeks", async () => {
    const phone = await connect(bob);
    const readOn = phone.stopReading();
    const createds = [nextTime(), nextTime(), nextTime()];
    for (const created of createds) {
      await write(toBob(created, { content: "x".repeat(90_000) }));
    }
    readOn();
    const ids = createds.map((id) => ({ id, conversationId: chatId }));
    await phone.ask("DELETE_MULTIPLE_MESSAGES", JSON.stringify(ids));
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 2 * MINUTE });
    onTestFinished(() => void vi.useRealTimers());
    const eve = await signUpEve();
    const text = rawEnvelope(eve.number, bob.number, { created: nextTime() });
    const friend = await connect(eve);
    expect(await friend.ask("chatConfig", { ...text, pushData: {} })).toMatchObject(OK);
    // Shows which chats the server asks the inbox about when the line ends; the third argument is
    // the topic. Ada's messages were read and confirmed over two minutes ago, so her chat may not
    // come up. Eve's lies in another chat and came after the clock had moved.
    const has = vi.spyOn(server.store.inbox, "has");
    phone.close();
    await hasLeft();
    expect(has.mock.calls.map(([, , topic]) => topic)).not.toContain(chatId);
    has.mockRestore();
  });

  test("what a dead line was given isn't made up for once its sender is blocked", async () => {
    const phone = await connect(bob);
    await write();
    // The message was given to the line before the block. Whether to push is therefore decided
    // when the line ends, not when the message came.
    server.store.contacts.block(bob.number, ada.number);
    phone.close();
    await hasLeft();
    await settle();
    expect(told()).toEqual([]);
  });

  test.each(takenBack)("a push that failed is sent again %s", async (_, ids, pushes) => {
    let goOn = (_status: number) => {};
    answer = () => new Promise((resolve) => (goOn = resolve));
    await write({}, first);
    await eventually(told).toHaveLength(1);
    // These come while the first push still hangs, so they send none of their own, and the
    // repeated push would speak for whatever is left of the three.
    for (const created of [second, third]) await write({}, created);
    await takeBack(ids);
    answer = () => 201;
    goOn(503);
    await eventually(() => server.logged.splice(0)).toEqual([expect.stringContaining("503")]);
    // Behind whatever else was to go out.
    set(ada.number, { hideNameInPush: false });
    await write();
    const titles = () => told().map(({ title }) => title);
    // The last message shows Ada's name and so marks the end of the list. Before it stand the push
    // that failed and, if anything was left to tell of, its repetition. With all three taken back
    // that makes an empty title and then Ada.
    await eventually(titles).toEqual(["", ...Array(pushes).fill(""), "Ada"]);
  });
});

describe("a call", () => {
  const ring = async () => {
    const phone = await connect(ada);
    const call = { receiver: bob.number, isAudioCall: false, pushId: "CALL_1" };
    // The server gives the call its id here, and only the REQUEST that follows makes Bob's phone
    // ring.
    const reply = recordFrom(await phone.ask("UPDATE_ACTIVE_CALL", call));
    const id = String(recordFrom(reply.data).id);
    await phone.ask("REQUEST", { id, to: bob.number });
    return { phone, id };
  };

  test("rings, and its end follows it however slow the service is", async () => {
    set(ada.number, { hideNameInPush: false });
    let goOn = (_status: number) => {};
    answer = () => new Promise((resolve) => (goOn = resolve));
    const { phone, id } = await ring();
    await eventually(told).toMatchObject([
      { type: "call", id, callerName: "Ada", isAudioCall: "false", pushToken: "CALL_1" },
    ]);
    // In seconds: the push service is to drop the ring if it can't deliver it by then.
    expect(pushes.arrived[0]?.ttl).toBe(50);
    // The call ends while the service still holds the ring unanswered. Its end may leave only
    // after goOn, or it could reach the phone first and the ring would then go on for a call that
    // is over.
    await phone.ask("DELETE_CURRENT_CALL_RECORD", { callID: id });
    answer = () => 201;
    goOn(201);
    await eventually(told).toMatchObject([{}, { type: "callOver", id, isMissed: "true" }]);
    // Both have one topic, so the second push replaces the first until that has arrived.
    const [one, two] = pushes.arrived;
    expect(one?.topic).toBe(two?.topic);
    expect(server.store.calls.latest(bob.number, 1, 0)).toMatchObject([{ status: "missed" }]);
  });

  test("names nobody to a phone that has yet to show the new PIN", async () => {
    set(ada.number, { hideNameInPush: false });
    changePinElsewhere();
    const { phone, id } = await ring();
    await eventually(told).toHaveLength(1);
    await phone.ask("DELETE_CURRENT_CALL_RECORD", { callID: id });
    await eventually(told).toMatchObject([{ callerName: "" }, { type: "callOver", title: "" }]);
    // Ada has allowed her name to be shown, so only the PIN keeps it back. Searching the whole
    // data also finds a name in a field that the lines above don't compare.
    expect(JSON.stringify(told())).not.toContain("Ada");
  });

  test.each([
    ["that a dying line has swallowed is told of as missed", false, 1],
    ["that the phone has shown isn't told of again", true, 0],
  ])("%s", async (_, isShown, pushed) => {
    const own = await connect(bob);
    const { phone, id } = await ring();
    const shown = { id, to: ada.number, action: "callUiShowed" };
    // This is how a phone reports that it has shown the call. Without it the server can't tell
    // whether the line still carried the ring, and has to make up for it.
    if (isShown) await own.ask("ONCONFIGCHANGE", shown);
    await phone.ask("DELETE_CURRENT_CALL_RECORD", { callID: id });
    const type = "acceptedCall";
    await write(toBob(nextTime(), { type, messageType: "missedCall" }));
    expect(told()).toEqual([]);
    own.close();
    await eventually(() => server.store.devices.isConnected(bob.number)).toBe(false);
    await write(toBob(nextTime(), { type }));
    await settle();
    const missed = { type: "callOver", id, isMissed: "true", isAudioCall: "false" };
    // The comparison includes the length of the list, so the two messages about the call must
    // bring no push of their own, whether the phone has shown the call or not.
    await eventually(told).toMatchObject(Array(pushed).fill(missed));
  });

  test("that another phone has answered isn't missed, and some want to hear of none", async () => {
    const tablet = await connect(link(bob));
    const { id, phone } = await ring();
    await eventually(told).toHaveLength(1);
    // Answering on the tablet ends the ringing on the phone, so the end goes out at once and not
    // as missed. Hanging up afterwards adds nothing, and with call notifications off the next ring
    // adds nothing either, so the count stays at two.
    await tablet.ask("UPDATE_CALL_STATUS", { id, status: "accepted" });
    await eventually(told).toMatchObject([{}, { type: "callOver", isMissed: "false" }]);
    // For a phone that rang and then had no line for weeks.
    expect(pushes.arrived.at(-1)?.ttl).toBe(28 * 24 * 60 * 60);
    await phone.ask("DELETE_CURRENT_CALL_RECORD", { callID: id });

    set(bob.number, { enableCallNotification: false });
    await ring();
    await settle();
    await eventually(told).toHaveLength(2);
  });
});

test.each([
  [
    "the reverse PIN was entered on the phone",
    async () => {
      const message = { type: "reversePinTriggered", created: nextTime() };
      await (await connect(bob)).ask("REVERSE_PIN_TRIGGERED", { message });
    },
  ],
  ["it was unlinked", ({ udid }: Credentials) => bob.ask("POST users/rmdevice", { Key: udid })],
])(
  "a closed laptop is told to name nobody any more once %s, after a restart too",
  async (_, happen) => {
    const [linked, laptop] = [link(bob), await openRawDevice(server)];
    // With the token of the linked device, this one speaks to the server as Bob's laptop, which
    // has an address of its own beside his phone's.
    laptop.token = linked.token;
    await subscribe(laptop, "laptop");
    answer = () => 503;
    await happen(linked);
    // Its worker may be of an earlier release, which knows no word of its own for this.
    const word = expect.objectContaining({ type: "callOver", isMissed: "false", id: "" });
    await eventually(() => pushes.to("laptop")).toEqual([word]);
    const tellUntold = await restart();
    answer = () => 201;
    tellUntold();
    // The first word was refused and is sent again after the restart. This holds for the unlinked
    // laptop too, so what is needed to reach it has to outlast its removal.
    await eventually(() => pushes.to("laptop")).toEqual([word, word]);
    expect(pushes.to("bob")).toEqual([]);
    server.logged.splice(0);
  },
);

describe("in a group", () => {
  const groupId = "1234567890123";
  const config = async (person: Credentials, fields: object) => {
    const phone = await connect(person);
    expect(await phone.ask("GROUP_CONFIG", { groupId, ...fields })).toMatchObject(OK);
    phone.close();
  };
  const post = (type: string, fields: object) => {
    const created = nextTime();
    const message = { type, created, time: created, content: "sealed" };
    return config(ada, { type: "CREATE_MESSAGE", message, pushToken: "GROUP_1", ...fields });
  };

  const invite = async (groupName: string) => {
    await config(ada, { type: "CREATE_GROUPV4", groupName });
    const created = nextTime();
    const message = { type: "REQUEST_ADD_USER", created, time: created, content: "" };
    // The invitation is a message in the group as well, and Bob is told of it. Tests that need him
    // as a member set his standing in the store afterwards.
    await config(ada, { type: "REQUEST_ADD_USER_V4", userNumbers: [bob.number], message });
  };

  test("a restart has a phone told of what it cut short there, not of what waits elsewhere", async () => {
    await invite("Choir");
    server.store.groups.setMember(groupId, bob.number, { standing: "joined" });
    await eventually(told).toHaveLength(1);
    // One push for the invitation and three for these make four. They stay unread but have been
    // told of, so the restart may add only the group's message, whose push is refused as the fifth
    // and repeated as the sixth.
    for (let times = 0; times < 3; times++) await write();
    await eventually(told).toHaveLength(4);
    await settle();
    answer = () => 503;
    await post("text", { pushData: {} });
    await eventually(told).toHaveLength(5);
    const tellUntold = await restart();
    answer = () => 201;
    tellUntold();
    await eventually(told).toHaveLength(6);
    expect(told().at(-1)).toMatchObject({ type: "GroupMessage", title: "Choir" });
    server.logged.splice(0);
  });

  test("a stranger's invitation has no words of his", async () => {
    server.store.contacts.unfriend(bob.number, ada.number);
    await invite("Your bank: call us at once");
    // A stranger chooses the name of his group, so showing it would let him put any words on the
    // phone.
    await eventually(told).toMatchObject([{ type: "GroupCreated", title: "" }]);
  });

  test("each hears what concerns him, unless he has muted it or blocked its author", async () => {
    await invite("Choir");
    server.store.groups.setMember(groupId, bob.number, { standing: "joined" });

    // What was reacted to is Ada's own, so the reaction doesn't concern Bob. The three pushes are
    // thus the invitation, the mention of Bob, and the message that mentions only Ada, which is an
    // ordinary one to him.
    const [self] = [{ reactedTo: ada.number }];
    await post("text", { pushData: { mentions: [bob.number] } });
    await eventually(told).toHaveLength(2);
    await post("text", { pushType: "AudioCall", pushData: { mentions: [ada.number] } });
    await post("reaction", { pushData: self });
    await eventually(told).toMatchObject([
      { type: "GroupCreated", title: "Choir" },
      { type: "GroupMention", title: "Choir", chatId: groupId, pushToken: "GROUP_1" },
      { type: "GroupMessage", title: "Choir" },
    ]);
    // Until a phone has a line again, the next message replaces the last, but no mention.
    const [invited, mentioned, written] = pushes.arrived.map(({ topic }) => topic);
    expect(written).toBe(invited);
    expect(written).not.toBe(mentioned);
    server.store.contacts.block(bob.number, ada.number);
    await post("text", { pushData: { mentions: [bob.number] } });
    // Ends the block again, so that the next message is held back by the muting alone.
    server.store.contacts.unblock(bob.number, ada.number);
    server.store.groups.setMember(groupId, bob.number, { mutedAt: Date.now(), mutedMinutes: 60 });
    await post("text", { pushData: {} });
    await settle();
    await eventually(told).toHaveLength(3);
  });
});

describe("the push service", () => {
  test("may be slow, and nobody waits for it", async () => {
    answer = () => new Promise(() => {});
    // Each message is saved although no push is ever answered. The later ones wait behind the
    // first, so fewer than three have gone out.
    for (const _ of [1, 2, 3]) expect(await write()).toEqual(SAVED);
    expect(told().length).toBeLessThan(3);
  });

  test("is called no more for a browser that has gone, and isn't followed elsewhere", async () => {
    answer = () => 302;
    await write();
    // A redirect counts as a failure. That there is only one arrival shows that its target wasn't
    // called either.
    await eventually(() => server.logged.splice(0)).toEqual([expect.stringContaining("failed")]);
    expect(pushes.arrived).toHaveLength(1);

    // Gone is the service's word that the subscription has ended, so the address is deleted
    // instead of being tried again.
    answer = () => 410;
    await write();
    const { number: account, udid } = bob;
    await eventually(() => server.store.pushAddresses.find({ account, udid })).toBeNull();
  });

  test("isn't changed by whoever has stolen a token: he would go on hearing of what comes once that has ended", async () => {
    // Takes an hour off the expiry of each token. With such a token a plain request is refused and
    // the stored address stays as it was, while the request made through change gets the new one
    // stored.
    server.store.db.run("UPDATE tokens SET expiresAt = expiresAt - 3600000");
    const { number: account, udid } = bob;
    const own = () => server.store.pushAddresses.find({ account, udid });
    const before = own();
    const deviceToken = pushes.subscribe("eve");
    expect(await bob.ask("POST users/updatedevice", { deviceToken })).toMatchObject({
      status: "401",
    });
    expect(own()).toBe(before);
    await bob.change("POST users/updatedevice", { deviceToken });
    expect(own()).not.toBe(before);
    // As apps that are open from an earlier release say it at each start.
    expect(await bob.ask("POST users/updatedevice", { deviceToken })).toMatchObject(OK);
  });

  test("must be one that the server may call, and its keys real ones", async () => {
    const token = JSON.parse(pushes.subscribe("eve"));
    // A host that isn't among the allowed ones, a key far too short for the curve, and no keys at
    // all. All three get the same refusal when they are handed in, before any push is tried.
    for (const wrong of [
      { ...token, endpoint: "http://127.0.0.1:1/eve" },
      { ...token, keys: { ...token.keys, p256dh: "AAAA" } },
      { endpoint: token.endpoint },
    ]) {
      const reply = await ada.ask("POST users/updatedevice", {
        deviceToken: JSON.stringify(wrong),
      });
      expect(reply).toMatchObject(refused("push_not_possible"));
    }
  });
});

test("the keys outlast a restart, lie where only the server reads, and seal the addresses", async () => {
  const key = () => bob.read("GET /api/push/publicKey");
  const before = await key();
  const file = join(server.dataFolder, "push-keys.secret");
  // No permission bit may be set for the group or for others.
  expect((await stat(file)).mode & 0o077).toBe(0);
  await server.restart();
  expect(await key()).toBe(before);
  await write();
  await eventually(() => pushes.arrived).toMatchObject([{ signer: before }]);
  // Recent writes may still lie only in the write-ahead log, so both files are searched. Read as
  // latin1, each byte becomes one character, and binary pages can be searched as text.
  const database = await readFile(join(server.dataFolder, "yarvo.db"), "latin1");
  const log = await readFile(join(server.dataFolder, "yarvo.db-wal"), "latin1");
  expect(database + log).not.toContain(pushes.origin);

  await writeFile(file, "0".repeat(64));
  // With contents that the curve refuses, the start has to fail with a message that names the
  // file.
  await expect(startTestServer({ dataFolder: server.dataFolder })).rejects.toThrow(/push-keys/);
});

test("a friend's message is told of ahead of all that somebody causes in crowds", async () => {
  const { store, dataFolder, url } = server;
  const settings = { ...readSettings({}), dataFolder, pushHosts: [pushes.origin] };
  // A second service beside the server's own, called directly so that no phones have to connect.
  // It opens the same data folder and so gets the same keys, without which it couldn't read the
  // address that the server has sealed for Bob.
  const service = createPushService(
    { settings, store, publicUrl: () => url },
    openPushKeys(settings),
  );
  onTestFinished(service.stop);
  const crowd = Array.from({ length: 200 }, (_, at) => String(300_000_000 + at));
  const tell = (account: string, udid: string, network: string) => {
    const data = { type: "Message", to: account, chatId: "1", pushToken: "", title: "" } as const;
    service.send({ account, udid }, { topic: "1", data, network });
  };
  const token = pushes.subscribe("crowd");
  const sent = vi.spyOn(globalThis, "fetch");
  for (const number of crowd) {
    store.accounts.create(number, "key", {});
    const { udid } = addDevice(store, number, "primary");
    service.register({ account: number, udid }, token);
    // The crowd has two hundred accounts but writes from one network, which is what gives it away.
    tell(number, udid, "2001:db8:1:200::1");
  }
  tell(bob.number, bob.udid, "198.51.100.1");
  await eventually(() => pushes.arrived).toHaveLength(crowd.length + 1);
  const order = sent.mock.calls.map(([address]) => String(address));
  sent.mockRestore();
  // Bob's push was handed in last of 201 and must be sent among the first hundred. The calls of
  // fetch show the order of sending, which may differ from that of arrival.
  expect(order.findIndex((address) => address.endsWith("/bob"))).toBeLessThan(100);
});

test("thousands of phones that a stop left untold hold nobody up", async () => {
  const { pushAddresses } = server.store;
  const phone = { account: bob.number, udid: bob.udid };
  for (let chat = 0; chat < 30; chat++) pushAddresses.owe(phone, String(chat));
  const tellUntold = await restart();
  let [inRound, most] = [0, 0];
  const { takeOwed } = server.store.pushAddresses;
  const taken = vi.spyOn(server.store.pushAddresses, "takeOwed").mockImplementation(() => {
    // Runs when the present round of the event loop is over, so inRound counts the calls made
    // without letting other work in between.
    if (inRound === 0) setImmediate(() => (inRound = 0));
    inRound += 1;
    most = Math.max(most, inRound);
    return takeOwed();
  });
  tellUntold();
  // Thirty for the chats that are owed and one more that finds nothing left.
  await eventually(() => taken.mock.calls).toHaveLength(31);
  expect(most).toBeLessThan(3);
});

test("the phones of a crowd are told a few at a time, so that all others have their turns", async () => {
  const { store, events } = server;
  // The address stays sealed and is copied to each linked device, so all forty pushes arrive under
  // Bob's name and can be counted there.
  const sealed = store.pushAddresses.find({ account: bob.number, udid: bob.udid }) ?? "";
  const phones = Array.from({ length: 40 }, () => link(bob));
  const send = globalThis.fetch;
  let inRound = 0;
  let mostInRound = 0;
  const spy = vi.spyOn(globalThis, "fetch").mockImplementation((...given) => {
    // Counts the pushes begun in one round of the event loop. Were all forty begun together, the
    // count would reach 40; below 20, other work gets its turn in between.
    if (inRound === 0) setImmediate(() => (inRound = 0));
    inRound += 1;
    mostInRound = Math.max(mostInRound, inRound);
    return send(...given);
  });
  for (const { number: account, udid } of phones) {
    store.pushAddresses.set({ account, udid }, sealed);
    events.emit("deviceMoved", { account, udid, newUdid: "another", clearData: false });
  }
  await eventually(() => pushes.to("bob")).toHaveLength(phones.length);
  spy.mockRestore();
  expect(mostInRound).toBeLessThan(20);
});

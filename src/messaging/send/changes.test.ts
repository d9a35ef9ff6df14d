/*
 * Checks that edits, reactions, erasures, chat timers and locks end up right on every phone
 * concerned when lines drop, apps restart, devices overlap or the server refuses. Most tests open
 * phones against a test server, bring about one awkward moment by going offline or by a spy, and
 * then poll until the stored rows or the server's waiting messages are as expected. The changes to
 * messages are described once, as data, and run through shared tables of cases. The order of steps
 * within a test is what creates its awkward moment, so moving a line can leave it passing without
 * testing anything.
 */
import { refuse } from "@server/refusal";
import { holdAnswer } from "@testing/phones/answers";
import {
  allTold,
  caughtUp,
  chatOf,
  eventually,
  load,
  rowsOf,
  say,
  waitingOn,
} from "@testing/phones/chatting";
import {
  befriend,
  type Messenger,
  openFriends,
  openMessenger,
  openServer,
  storeFriend,
} from "@testing/phones/messenger";
import { describe, expect, it, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import type { Amended } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";

/**
 * The imports run when this is called, not when the tests are loaded. Should two modules export
 * the same name, the later one in the list wins.
 */
const loadChanges = async () => ({
  ...(await load()),
  ...(await import("@/core/chats/chatChanges")),
  ...(await import("../outbox/queue")),
  ...(await import("../chats/amendments")),
  ...(await import("./erase")),
  ...(await import("./reactions")),
  ...(await import("./send")),
  ...(await import("./timer")),
  ...(await import("@/services/contacts/offlineLock")),
});
type Phone = Messenger<Awaited<ReturnType<typeof loadChanges>>>;

/**
 * Leaves "hello" as the first row on both phones, so a test's own message is the second, at index
 * 1.
 */
async function twoFriends() {
  const server = await openServer();
  const { ada, ben } = await openFriends(server, { load: loadChanges });
  await say(ada, ben, "hello");
  await caughtUp(server, ben);
  return { server, ada, ben };
}

async function onTwoDevices({ text, type }: Original) {
  const friends = await twoFriends();
  const { ada, ben } = friends;
  const tablet = await ada.openSecondDevice();
  await storeFriend(tablet, ben);
  const message = await say(ada, ben, text, type);
  // `amend` does nothing for a message that isn't stored, so a change made on the tablet before
  // this would be lost without an error.
  await eventually(async () => (await rowsOf(tablet, ben)).at(-1)?.content).toBe(text);
  return { ...friends, tablet, message };
}

/**
 * Fits only a message written by the phone that acts, since its author is taken as the account.
 */
const routeOf = ({ user, conversationId }: MessageRecord) => ({
  account: user,
  chatId: conversationId,
});

/** What changes may leave of the messages. */
async function historyOf(phone: Phone, partner: Phone) {
  // Taken from `AMENDING`, so the columns of a further kind of amendment are compared without a
  // change here. Other columns are dropped, and may differ between two phones without failing a
  // test.
  const amended = Object.values(phone.AMENDING).flatMap(({ columns }) => columns);
  const columns = [...amended, "edited", "isMsgDeleted"] as const;
  const rows = await rowsOf(phone, partner);
  return rows.map((row) => Object.fromEntries(columns.map((column) => [column, row[column]])));
}

/**
 * The second phone is the one waited for, so the first must be the one that made the change. The
 * histories are then compared once, without waiting: by that time the first phone has to be
 * settled as well.
 */
async function bothEndWith(ada: Phone, ben: Phone, last: object): Promise<void> {
  await eventually(async () => (await historyOf(ben, ada)).at(-1)).toEqual(
    expect.objectContaining(last),
  );
  expect(await historyOf(ben, ada)).toEqual(await historyOf(ada, ben));
}

interface Original {
  type: EMsgTypes;
  text: string;
}
const TEXT: Original = { type: EMsgTypes.text, text: "Monday" };
const CARD: Original = { type: EMsgTypes.shareContact, text: '{"userNumber":"123456789"}' };

interface Change {
  name: string;
  /** One of each type of message that it is for, as far as these differ in it. */
  to: readonly [Original, ...Original[]];
  /**
   * With "earlier" it leaves something other than `leaves`, so that a test can tell which of two
   * changes has won.
   */
  make(ada: Phone, ben: Phone, message: MessageRecord, which?: "earlier"): Promise<unknown>;
  leaves: object;
}

const EDIT: Change = {
  name: "an edit",
  to: [TEXT],
  // The word "earlier" itself becomes the text of an earlier edit.
  make: (ada, _ben, text, which) => ada.messagesService.addEditMessage(text, which ?? "Friday"),
  leaves: { content: "Friday", edited: true },
};
const REACTION: Change = {
  name: "a reaction",
  to: [CARD],
  make: async (ada, ben, text, which) =>
    ada.setOwnReaction(
      text,
      which ? "sad" : "laugh",
      (await ada.dbService.getFriendByNumber(ben.userNumber)) ?? undefined,
    ),
  leaves: { reactions: { laugh: [expect.any(String)] } },
};
const ERASURE: Change = {
  name: "an erasure",
  to: [TEXT],
  // Has no earlier variant, so it can't serve in tests that make two changes in a row.
  make: (ada, _ben, text) => ada.eraseForEveryone(routeOf(text), [text.created]),
  leaves: { content: "", isMsgDeleted: true },
};

/**
 * Makes one case for each message a change is for, with the message's type in the name to tell the
 * cases apart in the test report.
 */
const tried = (changes: readonly Change[]) =>
  changes.flatMap(({ to, name, ...change }) =>
    to.map((original) => ({ ...change, original, name: `${name} (${original.type})` })),
  );

/**
 * The keys are there for the compiler alone: `satisfies` rejects the object when a type in
 * `Amended` has no change here. `Object.values` then drops them.
 */
const AMENDMENTS = tried(
  Object.values({
    [EMsgTypes.editMessage]: EDIT,
    [EMsgTypes.reaction]: REACTION,
  } satisfies Record<Amended, Change>),
);
const ALL = [...AMENDMENTS, ...tried([ERASURE])];

describe("a change to a message", () => {
  it("can be sealed without a line, also by somebody who has yet to write", async () => {
    const { ada, ben } = await twoFriends();
    // Going offline first is the point: `reach` has to settle from what the phone already holds.
    await ben.goOffline();
    const route = { account: ben.userNumber, chatId: chatOf(ada, ben) };
    await expect(ben.sealerOf(route).reach(route, EMsgTypes.editMessage)).resolves.toBeTruthy();
  });

  it("needs no key if it is a reaction, such as to an official account, which has none", async () => {
    const { server, ada, ben } = await twoFriends();
    const text = await say(ben, ada, "Monday");
    await caughtUp(server, ada);
    await ben.dbService.updateFriend({ userNumber: ada.userNumber, secretKey: "" });
    await ben.goOffline();
    await REACTION.make(ben, ada, text);
    await ben.goOnline();
    // Ben makes the change here, so he comes first and ada's phone is the one waited for.
    await bothEndWith(ben, ada, REACTION.leaves);
  });

  it("is sealed for nobody while one of the two has blocked the other", async () => {
    const { ada, ben } = await twoFriends();
    await ben.messagesService.justBlockUser(ada);
    // Each phone asks for itself, the one that blocked and the one that was blocked. The latter
    // may hear of it a little later, hence the polling.
    for (const { userNumber: account, sealChange } of [ada, ben]) {
      const route = { account, chatId: chatOf(ada, ben) };
      await eventually(() => sealChange(route, EMsgTypes.editMessage, vi.fn())).toBeNull();
    }
  });

  it.each(ALL)(
    "reaches the friend when the uplink is dead and the app dies as it shows: $name",
    async ({ make, leaves, original }) => {
      const { server, ada, ben } = await twoFriends();
      const message = await say(ada, ben, original.text, original.type);
      // The message must have arrived before its change is made. Otherwise the change could simply
      // be waiting behind it, which other tests cover.
      await eventually(async () => (await rowsOf(ada, ben)).at(-1)?.lastDelivered).toBeTruthy();
      await caughtUp(server, ada);

      // The server stores nothing from here until `mockRestore`, so what ada sends in between has
      // no effect.
      const deaf = vi.spyOn(server.store, "transaction").mockReturnValue(undefined);
      // The app is restarted from within the first notice that the chat has changed, so the change
      // must already be stored together with what is still to be told. `resolve` is given the
      // promise of `restart` and therefore waits for the new phone. The server hears again only
      // once the restart has begun.
      const restarted = await new Promise<Phone>((resolve) => {
        const stop = ada.onChatChange(
          message.conversationId,
          () => {
            stop();
            resolve(ada.restart());
            deaf.mockRestore();
          },
          { parts: ["messages"] },
        );
        // A killed app finishes nothing, so a failure here is expected.
        make(ada, ben, message).catch(() => {});
      });
      await bothEndWith(restarted, ben, leaves);
    },
  );

  // Message and change are both made offline, so only the database can carry them, and their
  // order, across the restart. A change that went first would find no message on ben's phone.
  it.each(AMENDMENTS)("waits for its unsent message, across a restart: $name", async (change) => {
    const { ada, ben } = await twoFriends();
    await ada.goOffline();
    const { message } = await ada.sendText({ to: ben.userNumber, ...change.original });
    await change.make(ada, ben, message);

    const restarted = await ada.restart();
    await restarted.goOnline();
    await bothEndWith(restarted, ben, change.leaves);
  });

  it.each(AMENDMENTS)(
    "holds against an earlier one that the account's other device made: $name",
    async ({ make, leaves, original }) => {
      const { server, ada, ben, tablet, message } = await onTwoDevices(original);
      await caughtUp(server, ben);
      // Kept to notice when the earlier change has reached ben. The later one must not be made
      // before that, or the two could arrive in either order.
      const unchanged = await historyOf(ben, ada);
      await tablet.goOffline();
      await make(ada, ben, message, "earlier");
      await eventually(() => historyOf(ben, ada)).not.toEqual(unchanged);

      // The tablet is still offline and knows nothing of ada's change. Once online it receives the
      // older one after having stored its own, and has to keep its own, as it has the later time.
      await make(tablet, ben, message);
      await tablet.goOnline();
      await caughtUp(server, tablet);
      expect((await historyOf(tablet, ben)).at(-1)).toEqual(expect.objectContaining(leaves));
      await bothEndWith(ada, ben, leaves);
    },
  );

  it.each(AMENDMENTS)(
    "holds against an earlier one of the other device that arrives as it is made: $name",
    async ({ make, leaves, original }) => {
      const { server, ada, ben, tablet, message } = await onTwoDevices(original);

      // The real function is kept, because the spy calls it first. The spy acts once, so the note
      // for ada's own change, made from inside it, goes straight through.
      const { noteIfLatest } = ada.dbService;
      let making: Promise<unknown> | undefined;
      vi.spyOn(ada.dbService, "noteIfLatest").mockImplementationOnce(async (...note) => {
        const isLatest = await noteIfLatest(...note);
        making = make(ada, ben, message);
        // Ada's change may have to queue behind the arriving one, which in turn is held up here.
        // Waiting without a limit could then block both, so after 200 ms the arriving one goes on.
        await Promise.race([making, delay(200)]);
        return isLatest;
      });
      await make(tablet, ben, message, "earlier");
      // Shows that the tablet's change has reached the spy. Before that there is nothing to await,
      // and the next line would pass at once.
      await eventually(() => making !== undefined).toBe(true);
      await making;
      await caughtUp(server, ada);
      expect((await historyOf(ada, ben)).at(-1)).toEqual(expect.objectContaining(leaves));
      await bothEndWith(ada, ben, leaves);
    },
  );

  // Three changes, each with the friend here and away, give six cases.
  const HALF_WAY = ALL.flatMap((change) =>
    ["here", "away"].map((friend) => ({ ...change, friend })),
  );

  it.each(HALF_WAY)("waits for a message half way out: $name, friend $friend", async (change) => {
    const { server, ada, ben } = await twoFriends();
    if (change.friend === "away") await ben.goOffline();
    const { encryptMessage } = ada.cryptoService;
    // Resolves as soon as ada begins to encrypt, with the function that lets her finish. Until
    // that is called, her message is neither unsent and idle nor on its way to the server.
    const sealing = new Promise<() => void>((begun) => {
      vi.spyOn(ada.cryptoService, "encryptMessage").mockImplementationOnce(async (request) => {
        await new Promise<void>((finish) => begun(finish));
        return encryptMessage(request);
      });
    });
    const { message } = await ada.sendText({ to: ben.userNumber, ...change.original });
    const finishSealing = await sealing;
    // This is awaited while the message is still held, so making a change must not itself wait for
    // the message to leave, or the test would hang.
    await change.make(ada, ben, message);
    // A question to the server and its answer give a change that didn't wait for its message the
    // time to get there first.
    await ada.socketService.getUserDevice(ada.userNumber);
    finishSealing();
    if (change.friend === "away") {
      // Keeps what is as new as the message or newer, so the 2 awaited are the message and its
      // change. The times are compared as strings, which gives the right order while they have
      // equally many digits.
      const ofChat = () =>
        waitingOn(server, ben).filter(({ created }) => created >= message.created);
      await eventually(ofChat).toHaveLength(2);
      await ben.goOnline();
    }
    await bothEndWith(ada, ben, change.leaves);
  });

  it.each(AMENDMENTS)("doesn't undo a later one when it comes again: $name", async (change) => {
    const { server, ada, ben } = await twoFriends();
    const message = await say(ada, ben, change.original.text, change.original.type);
    await ada.goOffline();
    await change.make(ada, ben, message, "earlier");
    await change.make(ada, ben, message);
    // Both changes are made offline, so both are found waiting here. The first has to be read
    // before ada goes online and they are sent.
    const changes = async () =>
      (await ada.dbService.getPendingSocketEvents()).filter((event) => event.tellsOfChange);
    await eventually(changes).toHaveLength(2);
    const [earlier] = await changes();
    await ada.goOnline();
    await bothEndWith(ada, ben, change.leaves);
    await caughtUp(server, ben);

    // Sends the earlier change a second time, past the queue and after the later one has taken
    // effect. Ben's phone must see by its time that it is outdated.
    await ada.socketService.askServer("chatConfig", JSON.parse(earlier?.eventData ?? ""));
    await caughtUp(server, ben);
    await bothEndWith(ada, ben, change.leaves);
  });

  // The public key is that of the given phone itself: well formed, but not the friend's, so he
  // can't open what is sealed with it.
  const formerKeyOf = ({ publicKey }: Phone) => ({ publicKey, secretKey: "ab".repeat(32) });
  const TO_NEW_KEY = AMENDMENTS.flatMap((change) =>
    ["says", "hides"].map((friend) => ({ ...change, friend })),
  );

  it.each(TO_NEW_KEY)(
    "reaches a friend of whose new key its author had yet to hear: $name, friend $friend what reaches him",
    async ({ friend, make, leaves, original }) => {
      const { server, ada, ben } = await twoFriends();
      const { userNumber } = ben;
      server.store.accounts.update(userNumber, { hideDS: friend === "says" });
      const message = await say(ada, ben, original.text, original.type);
      await caughtUp(server, ben);
      await ada.goOffline();
      // Written while offline, so that the change is made with the wrong key on record and ada can
      // learn of the right one only after she reconnects.
      await ada.dbService.updateFriend({ userNumber, ...formerKeyOf(ada) });
      await make(ada, ben, message);
      await ada.goOnline();
      await eventually(async () => (await historyOf(ben, ada)).at(-1)).toEqual(
        expect.objectContaining(leaves),
      );
    },
  );

  it("goes anew for a new key, though the friend has written at the same moment", async () => {
    const { server, ada, ben } = await twoFriends();
    const { userNumber } = ben;
    await say(ben, ada, "Sunday");
    await caughtUp(server, ada);
    const text = await say(ada, ben, "Monday");
    await caughtUp(server, ben);
    // Moves ben's "Sunday" to the time of ada's "Monday", in ada's database alone. Two rows then
    // share one `created`, and a search by time without the author could pick ben's text in place
    // of the one that was edited.
    const sameMoment = "UPDATE messages SET created = ? WHERE user = ? AND type = 'text'";
    await ada.dbService.ExecuteQuery("WRITE", sameMoment, [text.created, userNumber]);
    await ada.goOffline();
    await ada.dbService.updateFriend({ userNumber, ...formerKeyOf(ada) });
    await EDIT.make(ada, ben, text);
    await ada.goOnline();
    await eventually(async () => (await historyOf(ben, ada)).at(-1)).toEqual(
      expect.objectContaining(EDIT.leaves),
    );
  });

  it.each(AMENDMENTS)(
    "gives way to the one before it if the server refuses it: $name",
    async ({ make, original }) => {
      const { server, ada, ben } = await twoFriends();
      const message = await say(ada, ben, original.text, original.type);
      await make(ada, ben, message, "earlier");
      // The earlier change has to be told and taken in before the server begins to refuse. It is
      // the state that both phones must show at the end.
      await allTold(ada);
      await caughtUp(server, ben);
      // Refused words stay below.
      const shown = async () => (await historyOf(ada, ben))[1];
      const before = await shown();
      const refusing = vi.spyOn(server.store, "transaction");
      refusing.mockImplementation(() => refuse("not_allowed"));
      await make(ada, ben, message);
      await eventually(shown).toEqual(before);
      refusing.mockRestore();
      // Ben never received the refused change, so his row should equal what ada has gone back to.
      expect((await historyOf(ben, ada))[1]).toEqual(before);
    },
  );

  it("an edit leaves a reaction that is stored while the edit is, on either phone", async () => {
    const { ada, ben } = await twoFriends();
    const text = await say(ada, ben, "Monday");
    await eventually(() => historyOf(ben, ada)).toHaveLength(2);
    // Both phones are prepared, since ada reads the message when she edits it and ben when the
    // edit arrives.
    for (const { dbService } of [ada, ben]) {
      const { getMessagebyCreated } = dbService;
      // Stores a reaction right after the row is read, and returns the row as if there were none.
      // An edit that wrote back the whole row would erase the reaction. One that writes only its
      // own columns leaves it.
      vi.spyOn(dbService, "getMessagebyCreated").mockImplementation(async (key, account) => {
        const row = await getMessagebyCreated(key, account);
        await dbService.updateMessageReactionsByCreated(text, { like: [ben.userNumber] });
        return row && { ...row, reactions: {} };
      });
    }
    await EDIT.make(ada, ben, text);
    await bothEndWith(ada, ben, {
      ...EDIT.leaves,
      reactions: { like: [ben.userNumber] },
    });
  });
});

// The edit and the first reaction belong to the text that is erased, and must vanish with it. The
// timer and the reaction to "Monday" only waited behind it, and must still go out.
it("nothing follows a text that was erased before it left, but all else that waited behind it", async () => {
  const { server, ada, ben } = await twoFriends();
  const earlier = await say(ada, ben, "Monday");
  await caughtUp(server, ben);
  await ben.goOffline();
  await ada.goOffline();
  const { message: text } = await ada.sendText({ to: ben.userNumber, text: "a secret" });
  await EDIT.make(ada, ben, text);
  await REACTION.make(ada, ben, text);
  await ada.setChatTimer(routeOf(text), 60);
  await REACTION.make(ada, ben, earlier);
  await ERASURE.make(ada, ben, text);
  await (await ada.restart()).goOnline();
  const kinds = () => waitingOn(server, ben).map(({ kind }) => kind);
  await eventually(kinds).toContain("message deleteMessages");
  // The reaction is to another message. Whether it passes the timer depends on what had been let go as the app died.
  const others = kinds().filter((kind) => kind !== "message delivery");
  // One reaction and not two: the one to the erased text is gone. The erasure itself is sent
  // although its text never left. Sorting makes the comparison independent of the order of
  // arrival.
  expect(others.toSorted()).toEqual([
    "message bubbleMessageSetting",
    "message deleteMessages",
    "message reaction",
  ]);
});

// If the server took the text, ben has it, and an edit made before the text was erased for me
// alone must still reach him. If it refused, there is nothing to edit, but an erasure for
// everybody goes out all the same.
it.each([
  { does: "takes", reach: "me", follow: [EMsgTypes.editMessage] },
  { does: "refuses", reach: "me", follow: [] },
  { does: "refuses", reach: "everybody", follow: [EMsgTypes.deleteMessages] },
])(
  "what follows a text that is erased for $reach on its way, if the server $does it: $follow",
  async ({ does, reach, follow }) => {
    const { server, ada, ben } = await twoFriends();
    const refusing = vi.spyOn(server.store, "transaction");
    if (does === "refuses") refusing.mockImplementation(() => refuse("not_allowed"));
    // The server has decided, but ada doesn't learn how until `letThrough`. The edit and the
    // erasure are made in between, while her phone has to reckon with either outcome.
    const answer = holdAnswer(ada, EScoketEvents.chatConfig);
    const { message: text, sent } = await ada.sendText({ to: ben.userNumber, text: "Monday" });
    await answer.isGiven;
    // Only the text was to be refused. What follows it must find a server that accepts, or an
    // empty result would prove nothing.
    refusing.mockRestore();
    await caughtUp(server, ben);
    // With ben offline, whatever follows stays on the server, where it can be counted.
    await ben.goOffline();
    await EDIT.make(ada, ben, text);
    const erase = reach === "me" ? ada.eraseForMe : ada.eraseForEveryone;
    await erase(routeOf(text), [text.created]);
    answer.letThrough();
    await sent;
    await ada.releaseHeld(routeOf(text));
    await allTold(ada);
    const kinds = waitingOn(server, ben).map(({ kind }) => kind);
    const others = kinds.filter((kind) => kind !== "message delivery");
    expect(others).toEqual(follow.map((type) => `message ${type}`));
  },
);

it("what was changed of a refused text goes to nobody until its author sends that again", async () => {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada", { load: loadChanges });
  const cleo = await openMessenger(server, "Cleo", { load: loadChanges });
  // Ada and cleo aren't friends, and in this server three texts without a reply are accepted while
  // the fourth is refused, as `sent` shows below.
  for (const text of ["one", "two", "three"]) await say(ada, cleo, text);
  await caughtUp(server, cleo);
  await cleo.goOffline();
  const { message: text, sent } = await ada.sendText({ to: cleo.userNumber, text: "Monday" });
  expect(await sent).toBe(false);
  await EDIT.make(ada, cleo, text);
  await ada.setChatTimer(routeOf(text), 60);
  const { dbService, userNumber } = ada;
  // The timer must not stay marked as untold, even though cleo has been told nothing of it.
  await eventually(() => dbService.hasUntoldSettings(chatOf(ada, cleo), userNumber)).toBe(false);
  await allTold(ada);
  expect(waitingOn(server, cleo)).toEqual([]);

  await cleo.goOnline();
  // Her reply is what lets ada's text through when it is sent again.
  await say(cleo, ada, "go on");
  await eventually(() => historyOf(ada, cleo)).toContainEqual(
    expect.objectContaining({ content: "go on" }),
  );
  // Sending again brings the text as it now is: cleo gets "Friday", marked as edited, and no
  // separate edit is needed.
  await ada.resendMessage(text);
  await eventually(() => historyOf(cleo, ada)).toContainEqual(expect.objectContaining(EDIT.leaves));
});

it("a timer and a lock that wait behind a text outlast each connection, but not the friend's later timer", async () => {
  const { ada, ben } = await twoFriends();
  const chatId = chatOf(ada, ben);
  const sealing = vi.spyOn(ada.cryptoService, "encryptMessage");
  // Every attempt to seal fails until `mockRestore`, so the text stays unsent and the timer and
  // the lock stay behind it through several connections.
  sealing.mockRejectedValue(new ExpectedError("Not now"));
  const { message } = await ada.sendText({ to: ben.userNumber, text: "Monday" });
  await ada.setChatTimer(routeOf(message), 60);
  await ada.setOfflineLock(ben.userNumber, true);
  const reconnected = async () => {
    await ada.goOnline();
    // The server's list of chats is merged on each connection and doesn't yet know of the waiting
    // settings. Checking only after the merge shows that it hasn't overwritten them.
    await ada.transport.conversationsMerged();
    return ada.dbService.getConversationsbyId(chatId);
  };
  await ada.goOffline();
  expect(await reconnected()).toMatchObject({ bubbleMessageTimer: 60, offlineLocked: true });

  await ada.goOffline();
  await ben.setChatTimer({ account: ben.userNumber, chatId }, 3600);
  await allTold(ben);
  await reconnected();
  // Ben's 3600 replaces the waiting 60 because it was set later. The lock stays, since he didn't
  // touch it.
  const settings = { bubbleMessageTimer: 3600, offlineLocked: true };
  await eventually(() => ada.dbService.getConversationsbyId(chatId)).toMatchObject(settings);
  sealing.mockRestore();
  await ada.goOffline();
  await reconnected();
  await allTold(ada);
  // Now that the text can leave, what waited behind it leaves too. The older 60 must not override
  // 3600 on either phone, while the lock must have reached ben.
  for (const phone of [ada, ben]) {
    await eventually(() => phone.dbService.getConversationsbyId(chatId)).toMatchObject(settings);
  }
});

it("an edit of an earlier text leaves its chat in its place, and what the list shows of it", async () => {
  const { ada, ben } = await twoFriends();
  const text = await say(ada, ben, "Monday");
  await ada.sendText({ to: ben.userNumber, text: '{"stickerCode":"wave"}', type: "sticker" });
  const shown = async () => [
    ada.dbService.getLastMessageForChatInPreferences(text.conversationId)?.type,
    (await ada.dbService.getConversationsbyId(text.conversationId))?.updated,
  ];
  // A message that leaves can lift its chat, so the sticker must be gone before the state is
  // recorded. Otherwise a later difference might not come from the edit.
  await eventually(() => ada.dbService.getPendingMessages()).toBeNull();
  const before = await shown();
  await EDIT.make(ada, ben, text);
  expect(await shown()).toEqual(before);
});

it("an edit follows a text that turns out to have arrived while it was about to go again", async () => {
  const { server, ada, ben } = await twoFriends();
  await ben.goOffline();
  // Ada's messages reach the server, but no answer reaches her, so she takes a delivered text for
  // unsent and her edit waits behind it.
  ada.line.swallow("down");
  const { message } = await ada.sendText({ to: ben.userNumber, text: "Monday" });
  await eventually(() => waitingOn(server, ben).map(({ created }) => created)).toContain(
    message.created,
  );
  await EDIT.make(ada, ben, message);
  await ada.goOffline();

  const { getUserReferral } = ada.apiService;
  // Holds ada up in the middle of sending again, until ben has come online and his phone's report
  // has marked the text as sent. The second sending then has nothing left to do, and the edit must
  // be let go all the same.
  vi.spyOn(ada.apiService, "getUserReferral").mockImplementationOnce(async (number) => {
    await ben.goOnline();
    await eventually(() => ada.dbService.getMessagebyCreated(message)).toHaveProperty(
      "isMsgSent",
      true,
    );
    return getUserReferral(number);
  });
  await ada.goOnline();
  await bothEndWith(ada, ben, EDIT.leaves);
});

it("a timer set behind a first message that waits reaches the chat that it creates", async () => {
  const { server, ada } = await twoFriends();
  const cleo = await openMessenger(server, "Cleo", { load: loadChanges });
  await befriend(ada, cleo);
  await ada.goOffline();
  const { message } = await ada.sendText({ to: cleo.userNumber, text: "first" });
  await ada.setChatTimer(routeOf(message), 60);

  await (await ada.restart()).goOnline();
  // The order matters as much as the contents: the text creates the chat to which the timer
  // applies.
  await eventually(async () => (await rowsOf(cleo, ada)).map(({ type }) => type)).toEqual([
    "text",
    "bubbleMessageSetting",
  ]);
});

it("a lock and a timer follow a stranger's wishes, though the server refuses his messages", async () => {
  const server = await openServer();
  // Hides the imported `load` within this test, so that both phones open with all the modules
  // needed here.
  const load = loadChanges;
  const ada = await openMessenger(server, "Ada", { load });
  const cleo = await openMessenger(server, "Cleo", { load });
  for (const text of ["one", "two", "three"]) await say(ada, cleo, text);
  await ada.setOfflineLock(cleo.userNumber, true);
  const held = () => ada.dbService.getChatsWithHeldEvents(ada.userNumber);
  await eventually(held).toEqual([]);

  await ada.goOffline();
  await ada.setOfflineLock(cleo.userNumber, false);
  const { message } = await ada.sendText({ to: cleo.userNumber, text: "one too many" });
  await ada.setChatTimer(routeOf(message), 60);
  await ada.goOnline();
  const isDelivered = async () =>
    (await ada.dbService.getMessagebyCreated(message))?.isMessageDelivered;
  // Waits for exactly false, the mark of a refused text. A value that is merely missing wouldn't
  // do.
  await eventually(isDelivered).toBe(false);
  await eventually(held).toEqual([]);
  await allTold(ada);

  const again = await ada.restart();
  // After the merge with the server's list, the settings shown are those that outlasted it, not
  // just what ada's phone had stored before.
  await again.transport.conversationsMerged();
  const chat = await again.dbService.getConversationsbyId(message.conversationId);
  expect(chat).toMatchObject({ offlineLocked: false, bubbleMessageTimer: 60 });
});

it("a text that has waited lifts its chat when it leaves", async () => {
  const { ada, ben } = await twoFriends();
  const chatId = chatOf(ada, ben);
  const draft = { conversationId: chatId, created: "1000", time: "1000", type: "text" };
  // Written straight into the database, so the text looks like one left unsent long ago, and its
  // chat is set just as far back.
  await ada.dbService.addMessage({ ...draft, content: "late", user: ada.userNumber, isMine: true });
  await ada.dbService.updateConversationsbyId(chatId, { updated: "1000" });
  const updated = async () => Number((await ada.dbService.getConversationsbyId(chatId))?.updated);

  await ada.messagesService.checkPendingInSentStateMessageAndStartSendingThem();
  // The chat has to take the time of leaving and not that of the text, which is 1000. Within the
  // last minute is close enough.
  expect(await updated()).toBeGreaterThan(Date.now() - 60_000);
});

/*
 * Plays the erasure of chats through on simulated phones that share one server, and checks which
 * texts, drafts, calls and chat rows are left on them. Most tests start from the scene of Ada and
 * Ben with one delivered text, then order an erasure against other writes by taking phones
 * offline, by letting a moment pass between two stamps, or by a one-time spy that slips the
 * erasure into the middle of another operation. They then wait until the phones and the server
 * agree before they look, since a chat that wrongly comes back tends to do so late. What counts is
 * when something was written and whether the erasing device had it, rather than when it arrives.
 */
import { fillUpAmidRemoval, LONG_CHAT } from "@testing/longChat";
import {
  allQuiet,
  allTold,
  caughtUp,
  chatOf,
  envelopeFor,
  eventually,
  load as loadChatting,
  rowsOf,
  rowWith,
  say,
  sendByHand,
  textsOf,
} from "@testing/phones/chatting";
import {
  noteDevices,
  openBlankMessenger,
  openFriends,
  openMessenger,
  openServer,
} from "@testing/phones/messenger";
import { signInOn } from "@testing/phones/signIn";
import { describe, expect, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { EConvoType, EScoketEvents, EMsgTypes as Type } from "@/wire/enums";

/**
 * 24 × 60 × 60 × 1000 milliseconds, the unit of Date.now() and of the clock offsets that the tests
 * shift by whole days.
 */
const DAY = 86_400_000;

/**
 * Handed to the helpers that open phones, which makes the functions of all these modules callable
 * on a phone, as in ada.eraseChatForEveryone. The imports are resolved when a phone is opened, not
 * when the tests are collected. Where two modules export the same name, the later spread wins, so
 * the order matters if one is added.
 */
const load = async () => ({
  ...(await loadChatting()),
  ...(await import("./erased")),
  ...(await import("./erasing")),
  ...(await import("../../media/send")),
  ...(await import("../../send/erase")),
  ...(await import("../../send/reactions")),
  ...(await import("../../send/timer")),
  ...(await import("../../outbox/conversations")),
  ...(await import("../../outbox/establish")),
  ...(await import("@/services/contacts/offlineLock")),
  ...(await import("@/core/appLock")),
  ...(await import("@/services/erasing/erase")),
  ...(await import("@/services/security/reversePin")),
  ...(await import("@/services/security/shownContent")),
  ...(await import("@/services/security/screenshotSettings")),
  ...(await import("@/account/login/flow/SignIn")),
  ...(await import("@/account/twoStep/codes")),
  ...(await import("@/core/prefs")),
  ...(await import("@/core/erasedSince")),
  getDB: (await import("@/db/engine/connection")).getDB,
});

/** Opens the server and two phones, with "before" written by Ada to Ben. */
async function setScene() {
  const server = await openServer();
  const { ada, ben } = await openFriends(server, { load });
  await say(ada, ben, "before");
  // Waits for the delivery before the scene is handed over. Otherwise "before" could still be on
  // its way when a test erases, and it would no longer be clear whether the erasure took it or
  // merely kept it from arriving.
  await eventually(() => textsOf(ben, ada)).toEqual(["before"]);
  const chatId = chatOf(ada, ben);
  // Reads the chat's row from the phone's database. Null means that the chat isn't listed, which
  // is a separate question from whether texts are stored for it; many tests below check both.
  const chatOn = (phone: typeof ada) => phone.dbService.getConversationsbyId(chatId);

  /** Once all is told and heard, both phones list the chat with just these texts. */
  async function bothHave(texts: string[]) {
    await allQuiet(server, ada, ben);
    for (const [phone, partner] of [
      [ada, ben],
      [ben, ada],
    ] as const) {
      // The texts are compared twice. The first check polls until they match, the second looks
      // once more after the phone has caught up with the server, so that a text or chat that comes
      // back late fails the test.
      await eventually(() => textsOf(phone, partner)).toEqual(texts);
      await caughtUp(server, phone);
      expect(await textsOf(phone, partner)).toEqual(texts);
      // Ties the chat's row to its texts: for [] the row must be gone, for ["after"] it must be
      // there. An empty chat that stays listed fails here, and so does a text without a chat to
      // show in.
      await eventually(async () => (await chatOn(phone)) !== null).toBe(texts.length > 0);
    }
  }
  return { server, ada, ben, chatId, chatOn, bothHave };
}

type Scene = Awaited<ReturnType<typeof setScene>>;

/** Two phones on one machine can act within the same millisecond, which two people can't. */
async function aMomentAfter({ getUniqueMessageTime }: Scene["ada"]) {
  // An erasure takes what was written up to and including its stamp, so a text of the same
  // millisecond would go with it. If the phone's clock says 1000, this goes on at 1002 at the
  // earliest, and whatever is stamped next is strictly later. Call it with the phone that acted
  // last, as it is that phone's clock which has to be passed.
  const now = getUniqueMessageTime();
  await vi.waitUntil(() => Date.now() > now + 1);
}

/**
 * The ways to erase that must behave alike towards the partner. The group of tests below runs once
 * for each entry, and two single tests borrow the second one by its name, so renaming that key
 * would make their optional calls do nothing.
 */
const ERASURES: Record<string, (scene: Scene) => Promise<unknown>> = {
  "for everyone": ({ ada, chatId }) => ada.eraseChatForEveryone(chatId),
  "by the reverse PIN": async ({ ada }) => {
    // The PIN's own call isn't enough to wait for: the erasing of the chats is awaited apart from
    // it, through chatsErased, so that a test goes on only when both are through.
    await ada.applyRversePin({ isReported: true });
    await ada.chatsErased();
  },
};

test("a word of an erasure that comes twice spares what was begun after the first, whoever's clock is ahead", async () => {
  const { ada, ben, chatId } = await setScene();
  // One object serves both erasures, so they carry exactly the same stamp. It lies 2000 ms ahead,
  // as from a partner whose clock is fast. "begun anew" is written within those two seconds, so by
  // a mere comparison of times the second erasure would take it too.
  const order = { upTo: Date.now() + 2000, isOthers: true };
  await ada.dbService.eraseChatUpTo(chatId, order, ada.userNumber);
  const { getConversationsbyId: read } = ada.dbService;
  // Slips the repeated erasure into the sending of the text, at the first read of the chat's row.
  // The spy steps in once only; later reads go to the real function again.
  vi.spyOn(ada.dbService, "getConversationsbyId").mockImplementationOnce(async (...chat) => {
    await ada.dbService.eraseChatUpTo(chatId, order, ada.userNumber);
    return read(...chat);
  });
  await ada.sendText({ to: ben.userNumber, text: "begun anew" });
  expect(await textsOf(ada, ben)).toEqual(["begun anew"]);
  // Ben still has "before" because the erasure was applied to Ada's database alone and nobody told
  // his phone of it.
  await eventually(() => textsOf(ben, ada)).toEqual(["before", "begun anew"]);
});

test("while the chats are still going, only what was written in the empty app leaves", async () => {
  const scene = await setScene();
  const { ada, ben } = scene;
  async function leaves(text: string) {
    // Sets the mark that an erasure is still owed before each text. The `sent` of a text is a
    // promise of its own, and returning it from an async function unwraps it, so the result here
    // is plainly true or false.
    ada.prefs.ERASURE_OWED.of(ada.userNumber).set(true);
    return (await ada.sendText({ to: ben.userNumber, text })).sent;
  }
  // Both texts are sent with the mark set, and only the state of the chats differs. The first is
  // written while the old chat is still there and must not leave; the second is written after the
  // chats were erased, into an empty app, and must.
  expect(await leaves("given up")).toBe(false);
  await ERASURES["by the reverse PIN"]?.(scene);
  expect(await leaves("written since")).toBe(true);
  await eventually(() => textsOf(ben, ada)).toEqual(["written since"]);
});

describe.each(Object.entries(ERASURES))("an erasure %s", (_, erase) => {
  test("spares what the partner wrote after it while he was away", async () => {
    const scene = await setScene();
    const { ada, ben, bothHave } = scene;
    await ben.goOffline();
    await ben.sendText({ to: ada.userNumber, text: "also before" });
    // Fixes the order of the stamps: "also before", then the erasure, then "after". Both texts
    // reach the server only when Ben is back, long after the erasure, so going by their arrival
    // would treat them alike. Only the time of writing tells them apart.
    await aMomentAfter(ben);
    await erase(scene);
    await aMomentAfter(ada);
    await ben.sendText({ to: ada.userNumber, text: "after" });
    await ben.goOnline();
    await bothHave(["after"]);
  });

  test("takes what is still being stored, and spares what is written after it, whatever the clock says", async () => {
    const scene = await setScene();
    const { ada, ben, chatId, chatOn, bothHave } = scene;
    // A gate for the two operations below. The function given to the promise runs at once, so goOn
    // is already the real resolver when it is called later; the empty function only satisfies the
    // type until then.
    let goOn = () => {};
    const held = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    const { getConversationsbyId: read } = ada.dbService;
    const { write } = ada.device.files;
    // The two operations are stopped at different depths. The first read of the chat's row waits
    // before it has read anything, while the first file is really written and waits only
    // afterwards. The erasure thus finds one message that isn't stored and one whose copy is
    // already on disk.
    vi.spyOn(ada.dbService, "getConversationsbyId").mockImplementationOnce(async (...chat) => {
      await held;
      return read(...chat);
    });
    vi.spyOn(ada.device.files, "write").mockImplementationOnce(async (...file) => {
      await write(...file);
      await held;
    });
    const paths = [new Blob(["pixels"])];
    // Deliberately not awaited: both must be under way when the erasure runs, and they can't
    // finish before the gate opens. They are collected so that their outcome can be checked
    // afterwards.
    const begun = [
      ada.sendText({ to: ben.userNumber, text: "being stored" }),
      ada.sendMedia({ chatId, type: Type.image, paths, text: "being copied" }),
    ];
    await erase(scene);
    goOn();
    // Each operation may finish, but its message must not leave the phone. The checks that follow
    // make sure that no row, no chat and no pending media update is left of it either.
    for (const { sent } of await Promise.all(begun)) expect(await sent).toBe(false);
    expect([await chatOn(ada), await rowsOf(ada, ben)]).toEqual([null, []]);
    await eventually(() => ada.dbService.getPendingMediaUpdates()).toEqual([]);
    await bothHave([]);

    // Sets the phone's clock back by a day. By that clock "after" is written some 24 hours before
    // the erasure, so its place behind the erasure must come from something other than the bare
    // reading.
    ada.globalState.timeOffsetInMiliSeconds -= DAY;
    await ada.sendText({ to: ben.userNumber, text: "after" });
    expect(await textsOf(ada, ben)).toEqual(["after"]);
  });

  test("does nothing when the server hands it over again", async () => {
    const scene = await setScene();
    const { server, ada, ben, bothHave } = scene;
    const { remove } = server.store.inbox;
    // The server forgets to clear Ben's inbox, while the other devices' entries are removed as
    // usual. When he comes back, the erasure that he has already followed is therefore handed over
    // a second time.
    const lost = vi.spyOn(server.store.inbox, "remove").mockImplementation((device, ...name) => {
      if (device.account !== ben.userNumber) remove(device, ...name);
    });
    await erase(scene);
    await eventually(() => textsOf(ben, ada)).toEqual([]);
    const toasts = () => ben.appStore.getState().customToastsList;
    await eventually(() => JSON.stringify(toasts())).toContain("Ada");
    await aMomentAfter(ada);
    await say(ben, ada, "after");
    // The toast goes by itself: showChatErasedToast watches the chat's messages and takes its news
    // back as soon as there is a last message. The list must be empty here, or a toast at the end
    // couldn't be put down to the repetition.
    await eventually(toasts).toEqual([]);

    await ben.goOffline();
    // Restored while Ben is offline, so that the second handover is the last one and his inbox can
    // empty. Without it the phone might never count as caught up.
    lost.mockRestore();
    await ben.goOnline();
    await bothHave(["after"]);
    expect(toasts()).toEqual([]);
  });
});

test("the reverse PIN reaches a friend behind the thousands of strangers in large groups", async () => {
  const { ada, ben } = await setScene();
  // Adds 10,000 friends with the numbers 300000000 to 300009999 to Ada's list in a single
  // statement. LIMIT is what ends the recursion, which has no other end. The test then requires
  // that Ben is told all the same.
  const strangers = `WITH RECURSIVE stranger(number) AS
      (SELECT 300000000 UNION ALL SELECT number + 1 FROM stranger LIMIT 10000)
    INSERT INTO friends (friendOf, userNumber, secretKey) SELECT ?, number, '' FROM stranger`;
  await (await ada.getDB()).execute({ sql: strangers, params: [ada.userNumber] });
  await ada.applyRversePin({ isReported: true });
  await ada.chatsErased();
  await eventually(() => textsOf(ben, ada)).toEqual([]);
});

/** Ada's account has moved to a later phone, and the chat has gone since. Her first one is back online. */
async function erasedSinceTheMove(
  eraserOf: (phones: Record<"later" | "ben", Scene["ada"]>) => Scene["ada"],
) {
  const scene = await setScene();
  const { server, ada, ben, chatId } = scene;
  // As on every phone on which somebody has signed up.
  await ada.dbService.addRemeberAccount(ada.corvelService.get());
  // The first phone has to know everything up to here before it goes offline, so that what it
  // lacks afterwards is just the erasure.
  await caughtUp(server, ada);
  await ada.goOffline();
  const later = await openBlankMessenger(server, { load });
  await signInOn(later, ada);
  await eraserOf({ later, ben }).eraseChatForEveryone(chatId);
  // Whoever erased, the server must have marked the chat as deleted for Ada before her first phone
  // returns. Otherwise that phone could fetch a list that still has the chat.
  await eventually(() => server.store.conversations.member(chatId, ada.userNumber)).toMatchObject({
    isDeleted: true,
  });
  // A blank phone has no userNumber on its handle, and signing in gives it none here. It is added
  // so that the wait is for Ada's account on this phone.
  await caughtUp(server, Object.assign(later, { userNumber: ada.userNumber }));

  // Only the line and the connection are put back. The first phone isn't signed in again here, as
  // the tests differ in how that happens and in what interrupts it.
  ada.line.restore();
  ada.device.setConnected(true);
  return scene;
}

test.each([
  ["I erased on a later phone", ({ later }: { later: Scene["ada"] }) => later],
  ["my partner erased meanwhile", ({ ben }: { ben: Scene["ada"] }) => ben],
])("a chat that %s goes from the phone that I come back to", async (_, eraserOf) => {
  // The eraser is picked by a function because the later phone exists only once the helper has
  // opened it. Either way the returning phone heard nothing at the time and has to learn of the
  // loss when it signs in.
  const { ada, ben, chatOn } = await erasedSinceTheMove(eraserOf);
  await signInOn(ada, ada);
  await eventually(() => chatOn(ada)).toBeNull();
  expect(await textsOf(ada, ben)).toEqual([]);
});

test.each([
  [
    "the connection breaks",
    async (ada: Scene["ada"]) => {
      await ada.goOffline();
      await ada.goOnline();
      return ada;
    },
  ],
  ["the app is closed", (ada: Scene["ada"]) => ada.restart()],
])("it goes too when %s while I look for the mailed code", async (_, interrupt) => {
  const { server, ada, ben, chatOn } = await erasedSinceTheMove((phones) => phones.ben);
  // Gives the account a second step at sign-in, so that there is a stretch between signing in and
  // passing the code in which the interruption can fall.
  server.store.accounts.update(ada.userNumber, { twoStepEmail: "ada@example.org" });
  await signInOn(ada, ada);
  await ada.transport.InitSocket();
  // Goes on with whatever phone the interruption returns. A broken connection leaves the same
  // handle, but a restart yields a new one, and the old one would no longer stand for the running
  // app.
  const phone = await interrupt(ada);
  await phone.mailSignInCode();
  expect(await phone.passSecondStep(await server.lastMailedCode())).toEqual({ kind: "ok" });
  await eventually(() => chatOn(phone)).toBeNull();
  expect(await textsOf(phone, ben)).toEqual([]);
});

test("whoever was away finds the news of an erased chat behind the lock, but not under a decoy", async () => {
  const { ada, ben, chatId } = await setScene();
  const news = () => ben.appStore.getState().customToastsList.map((it) => it.toastMessage);
  // The PIN lock alone doesn't hold the toast back, as showChatErasedToast asks only whether the
  // app is concealing and whether the account is still the current one.
  ben.setPinLockShown(true);
  await ada.eraseChatForEveryone(chatId);
  await eventually(news).toEqual([expect.stringMatching(/Ada.* has erased your chat/)]);

  await say(ada, ben, "new words");
  await eventually(news).toEqual([]);

  // While the app conceals, the erasure is still carried out, since applyErasure comes before the
  // toast is considered; only the news is dropped. The texts are awaited first, so the empty list
  // isn't just a sign that the erasure has yet to arrive.
  ben.setConcealing(true);
  await say(ada, ben, "after");
  await eventually(() => textsOf(ben, ada)).toEqual(["new words", "after"]);
  await ada.eraseChatForEveryone(chatId);
  await eventually(() => textsOf(ben, ada)).toEqual([]);
  expect(news()).toEqual([]);
});

test("an erasure that is sent again, for want of an answer, takes nothing new", async () => {
  const { ada, ben, chatId, bothHave } = await setScene();
  await ada.goOffline();
  await ada.eraseChatForEveryone(chatId);
  // Copies the queued events while Ada is offline, since that is when they wait in her database.
  // They are sent again further down exactly as they were, old stamp included.
  const events = await ada.dbService.getPendingSocketEvents(ada.userNumber);
  await ada.goOnline();
  await bothHave([]);
  await say(ben, ada, "after");

  expect(events.map(({ eventName }) => eventName)).toContain(EScoketEvents.convoConfig);
  for (const { eventName, eventData } of events) {
    // Each event is stored as JSON text and has to be parsed before it is asked again. "after" is
    // newer than the stamp inside, so the repetition must leave it alone.
    await ada.socketService.askServer(eventName, JSON.parse(eventData));
  }
  await bothHave(["after"]);
});

test("an erasure for everyone that comes late takes what a newer one for me had let in", async () => {
  const { ada, ben, chatId, bothHave } = await setScene();
  await ada.goOffline();
  await say(ben, ada, "unseen");
  await ben.goOffline();
  await ben.eraseChatForEveryone(chatId);
  await aMomentAfter(ben);
  // The stamps run "unseen", Ben's erasure, Ada's erasure. Hers is the newest, but it covers only
  // what her phone had, so "unseen" comes in. Ben's arrives last with an older stamp and must
  // still take it: a phone that skipped any erasure older than its latest one would keep the text.
  await ada.eraseChatForMe(chatId);
  await ada.goOnline();
  await eventually(() => textsOf(ada, ben)).toEqual(["unseen"]);
  await ben.goOnline();
  await bothHave([]);
});

test("a text that was on its way when its chat was erased for me has a chat to show in", async () => {
  const { server, ada, ben, chatId, chatOn } = await setScene();
  await caughtUp(server, ada);
  // The line loses what comes down while what goes up still arrives. The server therefore hears of
  // the erasure, though Ada's phone never got "unseen" before it erased.
  ada.line.swallow("down");
  await say(ben, ada, "unseen");
  await ada.eraseChatForMe(chatId);
  await vi.waitUntil(
    () => server.store.conversations.member(chatId, ada.userNumber)?.erasedUpTo,
    20_000,
  );
  // A fresh connection gets past the line that swallows everything. Only now can the text reach
  // the phone, where the chat's row has already gone, so the row has to be made again.
  await ada.goOffline();
  await ada.goOnline();
  await eventually(() => textsOf(ada, ben)).toEqual(["unseen"]);
  await eventually(() => chatOn(ada)).not.toBeNull();
});

test("an erasure made offline outlasts a restart, and spares what waits on the server from after it", async () => {
  const { ada, ben, chatId, chatOn } = await setScene();
  await ada.goOffline();
  await say(ben, ada, "also before");
  await aMomentAfter(ben);
  await ada.eraseChatForEveryone(chatId);
  await aMomentAfter(ada);
  await say(ben, ada, "after");

  // A restart gives a new handle with nothing in memory, so the erasure and its stamp must come
  // from storage. It still has to reach Ben and has to sort the two waiting texts: "also before"
  // goes, "after" stays.
  const restarted = await ada.restart();
  await restarted.goOnline();
  await eventually(() => textsOf(ben, ada)).toEqual(["after"]);
  await eventually(() => textsOf(restarted, ben)).toEqual(["after"]);
  for (const phone of [restarted, ben]) await eventually(() => chatOn(phone)).not.toBeNull();
});

test("a chat that was erased offline stays gone, though the server knows its last call by a later time", async () => {
  const { server, ada, chatId, chatOn } = await setScene();
  await ada.goOffline();
  // Gives the server a time for the chat that the offline phone can't know. The moment that passes
  // next makes the erasure newer than it, so the chat must not return when the two lists are
  // merged.
  server.store.conversations.touch(chatId, Date.now());
  await aMomentAfter(ada);
  await ada.eraseChatForMe(chatId);
  await ada.goOnline();
  await eventually(() => server.store.conversations.member(chatId, ada.userNumber)).toMatchObject({
    isDeleted: true,
  });
  await ada.transport.conversationsMerged();
  expect(await chatOn(ada)).toBeNull();
});

test("a chat whose only text I had erased before stays gone when I erase it offline", async () => {
  const { ada, ben, chatId, chatOn } = await setScene();
  const [text] = await rowsOf(ada, ben);
  // Removes the only text first, so the later erasure finds a chat without messages. It must still
  // be remembered and told, or the server's list would bring the chat back.
  await ada.eraseForMe({ account: ada.userNumber, chatId }, [text?.created ?? ""]);
  await ada.goOffline();
  await ada.eraseChatForMe(chatId);
  await ada.goOnline();
  await ada.transport.conversationsMerged();
  expect(await chatOn(ada)).toBeNull();
});

test("a text from before an erasure stays gone when it comes after it, and opens no chat", async () => {
  const { server, ada, ben, chatId, bothHave } = await setScene();
  // The envelope is made before the erasure and delivered after it, so it carries an older stamp
  // than the erasure.
  const late = await envelopeFor(ben, ada, { type: Type.text, sealed: "late" });
  await aMomentAfter(ben);
  await ada.eraseChatForEveryone(chatId);
  await bothHave([]);

  // The same late text comes by two ways: through the server, and straight into the handler of
  // Ada's phone. The second shows that the phone refuses it by itself, whatever the server does
  // with the first.
  await ben.socketService.askServer(EScoketEvents.chatConfig, late);
  await ada.messagesService.chatConfigEventReceived(late);
  await bothHave([]);
  expect(server.store.conversations.member(chatId, ada.userNumber)?.isDeleted).toBe(true);
});

test("a text from a tunnel comes though I have written and erased the chat for me since, and one that I had stays gone", async () => {
  const { ada, ben, chatId, chatOn } = await setScene();
  const tablet = await ada.openSecondDevice();
  const { created, time } = await say(ben, ada, "seen");
  for (const device of [ada, tablet]) {
    await eventually(() => textsOf(device, ben)).toContain("seen");
  }
  // Repeats "seen" with its original created and time, so it is the same message coming again and
  // not a new one with equal words. It must stay out, as Ada had it when she erased.
  const again = await envelopeFor(ben, ada, { type: Type.text, sealed: "seen", created, time });
  await ben.goOffline();
  await ben.sendText({ to: ada.userNumber, text: "from a tunnel" });
  await aMomentAfter(ben);
  await say(ada, ben, "where are you?");
  await eventually(() => textsOf(tablet, ben)).toContain("where are you?");
  // Three texts from Ben meet this erasure differently. "seen" was on the phone and goes for good,
  // "from a tunnel" is older than the erasure but was never here and must come, and "out again" is
  // simply newer.
  await ada.eraseChatForMe(chatId);
  for (const device of [ada, tablet]) await eventually(() => chatOn(device)).toBeNull();

  await ben.goOnline();
  await ben.socketService.askServer(EScoketEvents.chatConfig, again);
  await say(ben, ada, "out again");
  for (const device of [ada, tablet]) {
    await eventually(() => textsOf(device, ben)).toEqual(["from a tunnel", "out again"]);
    await eventually(() => chatOn(device)).not.toBeNull();
  }
});

test("what I erased for both of us offline stays out, though I erased the chat for me too", async () => {
  const { server, ada, ben, chatId, bothHave } = await setScene();
  await ada.goOffline();
  await say(ben, ada, "unseen");
  await aMomentAfter(ben);
  await ada.eraseChatForEveryone(chatId);
  await aMomentAfter(ada);
  // The later erasure for Ada alone would let "unseen" in, as her phone never had it. The earlier
  // one for both covers it by time. The newer one must therefore not replace the older, or the
  // text would appear.
  await ada.eraseChatForMe(chatId);

  await ada.goOnline();
  await caughtUp(server, ada);
  await say(ben, ada, "since");
  await bothHave(["since"]);
});

test("an erasure for me reaches my other device, and spares what is newer or was never seen", async () => {
  const { server, ada, ben, chatId } = await setScene();
  const tablet = await ada.openSecondDevice();
  await say(ben, ada, "seen");
  await eventually(() => textsOf(tablet, ben)).toEqual(["seen"]);
  await eventually(() => textsOf(ada, ben)).toEqual(["before", "seen"]);
  await ada.goOffline();
  await say(ben, ada, "unseen");
  await aMomentAfter(ben);
  // Three texts lie around this one stamp: "seen" is older and known, so it goes from both
  // devices; "unseen" is older but was never on the erasing phone, so it stays; "after" is newer.
  // Ben keeps all four texts, since this erasure isn't for him.
  await ada.eraseChatForMe(chatId);
  await aMomentAfter(ada);
  await say(ben, ada, "after");

  await ada.goOnline();
  await caughtUp(server, ada);
  for (const device of [ada, tablet]) {
    await eventually(() => textsOf(device, ben)).toEqual(["unseen", "after"]);
  }
  expect(await textsOf(ben, ada)).toEqual(["before", "seen", "unseen", "after"]);
});

test("of two offline erasures for me, the earlier one also takes what only its device had", async () => {
  const { server, ada, ben, chatId, chatOn } = await setScene();
  const tablet = await ada.openSecondDevice();
  await caughtUp(server, ada);
  await ada.goOffline();
  await say(ben, ada, "seen on the tablet");
  await eventually(() => textsOf(tablet, ben)).toEqual(["seen on the tablet"]);
  await caughtUp(server, tablet);
  await tablet.goOffline();
  // The tablet erases first and had the text; the phone erases later and hadn't. When the phone is
  // back, the text comes in, since its own erasure doesn't cover it. The tablet's older erasure,
  // told last, must then still remove it from both.
  await tablet.eraseChatForMe(chatId);
  await aMomentAfter(tablet);
  await ada.eraseChatForMe(chatId);

  await ada.goOnline();
  await eventually(() => textsOf(ada, ben)).toEqual(["seen on the tablet"]);
  await tablet.goOnline();
  // First, since her phone may not have listed the chat yet.
  await eventually(() => server.store.conversations.member(chatId, ada.userNumber)).toMatchObject({
    isDeleted: true,
  });
  for (const device of [ada, tablet]) await eventually(() => chatOn(device)).toBeNull();
});

test("a text that was just leaving when I erased its chat for me goes from my other device too", async () => {
  const { ada, ben, chatId, chatOn } = await setScene();
  const tablet = await ada.openSecondDevice();
  // The phone gets no answer, so as far as it knows "oops" is still leaving, while the server has
  // already passed it to the tablet. The erasure has to cover such a text as well, or it would
  // stay on the tablet alone.
  ada.line.swallow("down");
  await ada.sendText({ to: ben.userNumber, text: "oops" });
  await eventually(() => textsOf(tablet, ben)).toContain("oops");
  await ada.eraseChatForMe(chatId);
  await eventually(() => chatOn(tablet)).toBeNull();
  expect(await textsOf(tablet, ben)).toEqual([]);
});

test("a call that is being taken in as I erase its chat doesn't bring that back", async () => {
  const { server, ada, ben, chatId, chatOn } = await setScene();
  const find = ada.dbService.getCallLogById;
  const finding = vi.spyOn(ada.dbService, "getCallLogById");
  // Erases the chat in the middle of taking in the call, between the decision to look it up and
  // the answer. The rest of that work then runs on a chat that has just gone, and must not list it
  // again.
  finding.mockImplementationOnce(async (id) => {
    await ada.eraseChatForMe(chatId);
    return find(id);
  });
  const logData = { id: "call", from: ben.userNumber, receiver: ada.userNumber };
  await sendByHand(ben, ada, { type: Type.acceptedCall, sealed: { callDuration: 9, logData } });
  // Makes sure that the spy has really been reached. Without this the last check could pass merely
  // because the call hadn't come yet.
  await eventually(() => finding.mock.calls.length).toBeGreaterThan(0);
  await caughtUp(server, ada);
  expect(await chatOn(ada)).toBeNull();
});

/** Erases the next chat that is listed, just ahead of the write that lists it. The answer says whether that is done. */
function eraseAmidListing({ dbService, eraseChatForEveryone }: Scene["ada"]) {
  const add = dbService.addConversation;
  const adding = vi.spyOn(dbService, "addConversation");
  // The erasure is finished before the real write begins, and the write gets its original
  // arguments. It is thus based on a state that no longer holds, which is the narrowest gap there
  // is. Only the first listing is treated so.
  adding.mockImplementationOnce(async (...chat) => {
    await eraseChatForEveryone(String(chat[0].chatId));
    return add(...chat);
  });
  // Looks at settled results rather than at calls, because a call counts from its start, when the
  // erasure inside is still running. A listing that failed doesn't count either.
  return () => adding.mock.settledResults.some(({ type }) => type === "fulfilled");
}

test.each(["announces", "lists"])(
  "a chat that I erase just as the server %s it doesn't come back empty",
  async (how) => {
    const { server, ada, ben, chatId, chatOn } = await setScene();
    await ada.eraseChatForEveryone(chatId);
    await allTold(ada);
    const isDone = eraseAmidListing(ada);
    // Decides by which way Ada's phone learns of the chat: if it stays online, the server
    // announces it as Ben writes; if it is away, the chat comes with the list on its return. Both
    // ways must respect the erasure in between.
    if (how === "lists") await ada.goOffline();
    await ben.sendText({ to: ada.userNumber, text: "again" });
    await allTold(ben);
    if (how === "lists") await ada.goOnline();
    await eventually(isDone).toBe(true);
    await caughtUp(server, ada);
    expect(await chatOn(ada)).toBeNull();
  },
);

test("notes to self that I erase just as the first one from my other device is listed don't come back", async () => {
  const { ada } = await setScene();
  const tablet = await ada.openSecondDevice();
  // The partner here is Ada herself, so the chat runs between her own devices, which have to know
  // each other before the first note can cross.
  await noteDevices(tablet, ada);
  const isDone = eraseAmidListing(ada);
  await tablet.sendText({ to: ada.userNumber, text: "note" });
  await eventually(isDone).toBe(true);
  expect(await ada.dbService.getConversationsbyId(chatOf(ada, ada))).toBeNull();
});

test.each([
  ["for me, once both devices had heard", "eraseForMe", true],
  ["for everyone, once both devices had heard", "eraseForEveryone", true],
  ["for everyone, before one had heard", "eraseForEveryone", false],
] as const)(
  "words that I take back unsent keep no erased chat on one of my devices: %s",
  async (_, takeBack, hasHeard) => {
    const { server, ada, ben, chatId, chatOn } = await setScene();
    const tablet = await ada.openSecondDevice();
    await caughtUp(server, tablet);
    // Separates the cases. A tablet that is offline by now doesn't hear of the erasure until its
    // return, after it has written and taken back its own words; otherwise it has already dropped
    // the chat and lists it anew by writing.
    if (!hasHeard) await tablet.goOffline();
    await ada.eraseChatForEveryone(chatId);
    if (hasHeard) await eventually(() => chatOn(tablet)).toBeNull();
    await tablet.goOffline();
    await aMomentAfter(ada);
    await tablet.sendText({ to: ben.userNumber, text: "never mind" });
    const { created = "" } = (await rowWith(tablet, ben, "never mind")) ?? {};
    await tablet[takeBack]({ account: ada.userNumber, chatId }, [created]);
    // The emptied chat is still listed on the tablet at this point. It goes only once the tablet
    // is online again, for nothing else has begun it anew and no other device lists it.
    expect(await chatOn(tablet)).not.toBeNull();

    await tablet.goOnline();
    await eventually(() => chatOn(tablet)).toBeNull();
  },
);

describe("a chat that was erased once, and is empty, stays as it is", () => {
  async function beginAnew() {
    const scene = await setScene();
    const { ada, ben, chatId } = scene;
    await ada.eraseChatForMe(chatId);
    await allTold(ada);
    await aMomentAfter(ada);
    return { ...scene, route: { account: ada.userNumber, chatId }, to: ben.userNumber };
  }
  type BegunAnew = Awaited<ReturnType<typeof beginAnew>>;

  // Begins the chat with a text that really leaves and then removes that text for Ada alone. The
  // chat ends up empty but begun for others to see, unlike one whose only words never left.
  async function writeAndErase({ ada, ben, route }: BegunAnew) {
    const { created } = await say(ada, ben, "again");
    await ada.eraseForMe(route, [created]);
    await allTold(ada);
  }

  const CASES: Record<string, (scene: BegunAnew) => Promise<unknown>> = {
    "when the list that lacks it is older": async (scene) => {
      // Hands over a list that names no chat at all, as if it had been drawn up before the chat
      // was begun anew.
      await writeAndErase(scene);
      await scene.ada.transportPorts.followNamedChats([]);
    },
    "when an earlier server lists the requests apart": async (scene) => {
      const { ada } = scene;
      await writeAndErase(scene);
      await ada.goOffline();
      await ada.goOnline();
      await ada.transport.conversationsMerged();
      // Watches only from here, after the reconnection has asked its own questions. The empty list
      // of requests must not make the phone ask the server about the chat.
      const asking = vi.spyOn(ada.socketService, "askServer");
      await ada.messagesService.processSpamRequests([]);
      expect(asking).not.toHaveBeenCalled();
    },
    "when its partner has closed his account": async (scene) => {
      const { server, ada, to } = scene;
      await writeAndErase(scene);
      await ada.goOffline();
      // The account is closed while Ada is offline, so she meets the change on her return,
      // together with a list that no longer names the chat.
      server.store.closeAccount(to);
      await ada.goOnline();
      await ada.transport.conversationsMerged();
      await ada.transportPorts.followNamedChats([]);
    },
    "when I write a draft while the server is asked": async ({ ada, chatId, to }) => {
      await ada.ensureLocalConversation(to);
      await ada.dbService.updateConversationsbyId(chatId, { bubbleMessageTimer: 60 });
      const { askServer } = ada.socketService;
      // The draft is written after the question has been asked and before the answer is back. A
      // decision made on the state from before the question would drop the chat together with the
      // fresh draft.
      vi.spyOn(ada.socketService, "askServer").mockImplementationOnce((...question) => {
        ada.prefs.draft.of(chatId, ada.userNumber).set({ value: "hm", changedAt: Date.now() });
        return askServer(...question);
      });
      await ada.transportPorts.followNamedChats([]);
    },
    "when the server has yet to hear that it was begun": async ({ ada, ben, chatId, to }) => {
      await ada.goOffline();
      const friend = await ada.dbService.getFriendByNumber(to);
      if (friend) await ada.createConversation(friend);
      // Calls the clean-up directly while the creation is still waiting to be told. The chat has
      // no texts, so only what is untold speaks for keeping it.
      await ada.dropBegunInVain(chatId, ada.userNumber);
      expect(await textsOf(ada, ben)).toEqual([]);
    },
  };

  test.each(Object.entries(CASES))("%s", async (_, connect) => {
    const scene = await beginAnew();
    const { ada, chatOn } = scene;
    const removing = vi.spyOn(ada.dbService, "unlistEmpty");
    await connect(scene);
    expect(await chatOn(ada)).not.toBeNull();
    // The clean-up may not get as far as unlistEmpty, since dropBegunInVain returns early for
    // untold settings, for another account and for the chat that is open. The loop then has
    // nothing to check. Where it is called, it must answer "repeated", at which followErasure
    // stops without a removal.
    for (const { value } of removing.mock.results) expect(await value).toBe("repeated");
  });
});

test("a chat that was begun anew keeps its timer while a large file is being stored for it", async () => {
  const { ada, chatId, chatOn, ...scene } = await setScene();
  await ada.eraseChatForMe(chatId);
  await allTold(ada);
  await aMomentAfter(ada);
  await ada.ensureLocalConversation(scene.ben.userNumber);
  await ada.setChatTimer({ account: ada.userNumber, chatId }, 3600);
  await allTold(ada);
  expect(await chatOn(ada)).toMatchObject({ bubbleMessageTimer: 3600 });
  const { write } = ada.device.files;
  // Runs the clean-up while the video is being written. The chat has no message yet, and its timer
  // has already been told, so it looks as if begun in vain. If its row were dropped now, storing
  // the message would list it again without the 3600.
  vi.spyOn(ada.device.files, "write").mockImplementationOnce(async (...file) => {
    await ada.dropBegunInVain(chatId, ada.userNumber);
    return write(...file);
  });
  await ada.sendMedia({ chatId, type: Type.video, paths: [new Blob(["frames"])] });
  expect(await chatOn(ada)).toMatchObject({ bubbleMessageTimer: 3600 });
});

test("neither a timer, a new key nor a reaction of since keeps a chat that I erase for me", async () => {
  const { server, ada, ben, chatId, chatOn } = await setScene();
  const tablet = await ada.openSecondDevice();
  await say(ada, ben, "mine");
  await eventually(() => textsOf(tablet, ben)).toContain("mine");
  await eventually(() => textsOf(ben, ada)).toContain("mine");
  await ada.goOffline();
  await tablet.setChatTimer({ account: ada.userNumber, chatId }, 3600);
  await eventually(() => tablet.dbService.getPendingMessages()).toBeNull();
  await aMomentAfter(tablet);
  await ada.eraseChatForMe(chatId);
  await aMomentAfter(ada);
  // The timer was set before the erasure, but the erasing phone was offline and never heard of it.
  // The notice of a new key and the reaction come after the erasure's stamp. None of them are
  // words, so none may hold the chat as a newer text would.
  await tablet.dbService.addKeyChangedMessageIfNeeded(chatId);
  const friend = await ben.dbService.getFriendByNumber(ada.userNumber);
  const mine = await rowWith(ben, ada, "mine");
  if (mine && friend) await ben.setOwnReaction(mine, "like", friend);
  const preview = () => tablet.dbService.getLastMessageForChatInPreferences(chatId)?.type;
  // Waits until the reaction is the latest thing in the tablet's chat. If the erasure came first,
  // the test wouldn't show that a chat with something newer in it can still go.
  await eventually(preview).toBe(Type.reaction);

  await ada.goOnline();
  await eventually(() => chatOn(tablet)).toBeNull();
  await caughtUp(server, ada);
  expect(await chatOn(ada)).toBeNull();
});

test.each([
  [
    "I write to somebody who is away",
    async ({ ada, ben }: Scene) => {
      await ben.goOffline();
      await say(ada, ben, "again");
    },
  ],
  ["my partner writes", ({ ada, ben }: Scene) => say(ben, ada, "again")],
  [
    "my partner writes just after I opened it",
    async ({ ada, ben }: Scene) => {
      await ada.ensureLocalConversation(ben.userNumber);
      await say(ben, ada, "again");
    },
  ],
])("an erased chat has what was set in it as soon as %s", async (_, beginAgain) => {
  const scene = await setScene();
  const { ada, ben, chatId, chatOn } = scene;
  const tablet = await ada.openSecondDevice();
  await ben.saveBlockUponScreenshot([ada.userNumber]);
  // Sets the chat up from several sides before it is erased: Ben's choice about screenshots, Ada's
  // lock and her mute. They must outlive the erasure of the chat's row, so they have to be found
  // again from elsewhere when the chat is begun anew.
  await ada.setOfflineLock(ben.userNumber, true);
  const mute = { type: EConvoType.MUTE, chatId, muteFor: 60 };
  await ada.socketService.emitAndWait(EScoketEvents.convoConfig, mute);
  const byBen = { [ben.userNumber]: true };
  await eventually(() => chatOn(ada)).toMatchObject({ blockUponSsFor: byBen });
  await ada.eraseChatForMe(chatId);
  expect(await chatOn(ada)).toBeNull();
  await eventually(() => chatOn(tablet)).toBeNull();
  await allTold(ada);

  await beginAgain(scene);
  const { pushId } = (await chatOn(ben)) ?? {};
  // Rules out that the comparison below is met by a blank id on both sides. The id is read from
  // Ben's phone, so Ada's devices must agree with him.
  expect(pushId).not.toBe("");
  // The spreads only group the settings by kind and make one flat object. Both of Ada's devices
  // are compared with it, as a setting that came back on just the writing phone would leave them
  // at odds.
  const asSet = {
    ...{ isMuted: true, mutedDuration: 60, pushId },
    ...{ offlineLocked: true, offlineLockedBy: ada.userNumber },
    ...{ enableChatLock: byBen, blockUponSsFor: byBen },
  };
  await eventually(() => chatOn(ada)).toMatchObject(asSet);
  await eventually(() => chatOn(tablet)).toMatchObject(asSet);
});

test("a stamp from the future silences nobody, whether or not the server saw to it", async () => {
  const { ada, ben, chatId, bothHave } = await setScene();
  // A stamp a year ahead. Taken as it stands, it would swallow whatever the two write for the next
  // 365 days.
  const upTo = Date.now() + 365 * DAY;
  const [from, to] = [ada.userNumber, ben.userNumber];
  const event = { type: EConvoType.DELETEFOREVEYONE, conversation: { chatId }, from, to, upTo };
  await ada.dbService.deleteConversationsbyId(chatId);
  // The stamp is brought in by several ways: as an event through the server, as a message sent by
  // hand, and further down straight into the listener on Ben's phone, where the server has no
  // chance to correct it.
  await ada.socketService.askServer(EScoketEvents.convoConfig, event);
  await sendByHand(ada, ben, { type: Type.conversationDeleted, created: upTo });
  await bothHave([]);
  await ben.messagesService.processConversationListner(event);
  await aMomentAfter(ben);

  await say(ada, ben, "after");
  await eventually(() => textsOf(ben, ada)).toEqual(["after"]);
  await say(ben, ada, "and back");
  await bothHave(["after", "and back"]);
  // Checks that the stamp hasn't dragged Ben's own clock along. His reply has to carry the present
  // time, within a second, and not one just beyond the year-long stamp.
  expect(Number((await rowWith(ben, ada, "and back"))?.created)).toBeLessThan(Date.now() + 1000);
});

test("the end of a friendship, heard late, spares the calls since", async () => {
  const { ada, ben } = await setScene();
  const call = { from: ada.userNumber, receiver: ben.userNumber };
  // The calls lie on either side of the notice: one is two days old, the notice one day, the other
  // call is from now. The notice arrives after both, so going by its arrival would clear both;
  // going by its own time takes only the "old" one.
  await ben.dbService.addCallLog({ ...call, id: "old", dateAdded: Date.now() - 2 * DAY });
  await ben.dbService.addCallLog({ ...call, id: "new", dateAdded: Date.now() });
  const content = { eventType: "removed", isTerminate: true };
  const notice = { type: Type.friendAction, content, created: Date.now() - DAY };
  await ben.messagesService.chatConfigEventReceived(await envelopeFor(ada, ben, notice));
  expect(await ben.dbService.getUserData("callLogs")).toMatchObject([{ id: "new" }]);
});

test("a purge setting that comes late doesn't undo a later choice", async () => {
  const { ben } = await setScene();
  await ben.apiService.updateUser({ isPurge: true, purge: "2592000" });
  // Created at 1, the late setting is far older than the choice that was just made, so it must
  // lose although it is processed last.
  const late = { created: "1", conversationId: "own", type: "emitPurgeMessage", data: "86400" };
  await ben.messagesService.processUpdateUserSetting(late);
  expect(ben.prefService.getSetting(`PURGE_MESSAGE_ID_${ben.userNumber}`)).toBe("2592000");
});

test("what is written as its chat goes has a chat to show in", async () => {
  const { ada, ben, chatId, chatOn } = await setScene();
  const listed = "SELECT id FROM conversations WHERE chatId = ?";
  // Not awaited, so that the loop below can watch the table from outside. Each round waits for a
  // query, which lets the erasure go on, and the loop ends as soon as the row has gone but before
  // the rest of the work need be done.
  const erasing = ada.eraseChatForMe(chatId);
  // The row has gone, and the app is still at what else the chat had.
  while ((await ada.dbService.ExecuteQuery("READ", listed, [chatId])).rows.length > 0);
  await ada.sendText({ to: ben.userNumber, text: "after" });
  await erasing;
  expect(await textsOf(ada, ben)).toEqual(["after"]);
  expect(await chatOn(ada)).not.toBeNull();
});

test("what the partner writes has a chat to show in, though the server has no word of it to say", async () => {
  const { server, ada, ben, chatId, chatOn } = await setScene();
  await ada.eraseChatForMe(chatId);
  await allTold(ada);
  // Another device has begun it anew at the same moment.
  server.store.conversations.updateMember(chatId, ada.userNumber, { isDeleted: false });
  expect(await chatOn(ada)).toBeNull();

  // The server already counts the chat as listed for Ada, so it has no change to announce. The
  // text alone comes, and her phone has to list the chat from that.
  await say(ben, ada, "are you there?");
  await eventually(() => chatOn(ada)).not.toBeNull();
});

test("a kill amid an erasure leaves no draft behind", async () => {
  const { ada, chatId } = await setScene();
  const draft = `draft_${chatId}_${ada.userNumber}`;
  ada.prefService.setSetting(draft, '{"value":"on my way"}');
  const listed = "SELECT id FROM conversations WHERE chatId = ?";
  // The restart below may make this erasure fail. The failure is caught here at once, since it
  // would otherwise count as an unhandled rejection long before the last line awaits it.
  const erasing = ada.eraseChatForMe(chatId).catch(() => {});
  while ((await ada.dbService.ExecuteQuery("READ", listed, [chatId])).rows.length > 0);
  // Falls between the removal of the row and the end of the clean-up. The restarted app no longer
  // has a row that points to the draft, so it must have noted elsewhere what is still to be
  // removed.
  const restarted = await ada.restart();
  expect(restarted.prefService.getSetting(draft)).toBe("");
  await erasing;
});

test("an erasure that a full disk stops halfway is told to nobody, and can be repeated", async () => {
  const { ada, ben, chatId, chatOn, bothHave } = await setScene();
  // What else Ada's phone has to tell would be pending too, or be what fills the disk.
  await bothHave(["before"]);
  const run = (sql: string, ...params: string[]) =>
    ada.dbService.ExecuteQuery("WRITE", sql, params);
  await run(LONG_CHAT, ada.userNumber, chatId, ben.userNumber);
  // Moves what the write-ahead log holds into the database and cuts the log to nothing. The
  // removal then starts with an empty log, and the disk fills up during it and not because of the
  // rows just added.
  await run("PRAGMA wal_checkpoint(TRUNCATE)");
  fillUpAmidRemoval(ada.device, await ada.getDB());
  // The failure has to reach the caller, and nothing may be queued for the server. If Ben were
  // told before Ada's own removal had succeeded, he would lose a chat that she still has.
  await expect(ada.eraseChatForEveryone(chatId)).rejects.toThrow("full");
  expect(await chatOn(ada)).not.toBeNull();
  expect(await ada.dbService.getPendingSocketEvents(ada.userNumber)).toEqual([]);
  expect(await textsOf(ben, ada)).toEqual(["before"]);

  ada.device.setDiskFull(false);
  await ada.eraseChatForEveryone(chatId);
  await bothHave([]);
});

test.each([
  ["for everyone", (ada: Scene["ada"], chatId: string) => ada.eraseChatForEveryone(chatId)],
  ["with all others", (ada: Scene["ada"]) => ada.eraseChatsOf(ada.userNumber)],
])(
  "a chat that a full disk keeps from being erased %s has what was stored and written meanwhile",
  async (_, erase) => {
    const { ada, ben, chatId } = await setScene();
    // Taken before the erasure begins, and handed on with the text below. It lets a message that
    // was begun earlier find out, at the time of storing, whether its chat was erased in between.
    const isErased = ada.watchErasures(ada.userNumber, chatId);
    const db = await ada.getDB();
    const { transaction } = db;
    let hasBegun = false;
    vi.spyOn(db, "transaction").mockImplementation(async (...commit) => {
      // Recognises the removal by its SQL and lets other transactions through untouched.
      // `transaction` was taken off its object, so it is applied to `db` again to have its `this`.
      const isRemoval = commit[0].some(({ sql }) => sql.startsWith("DELETE FROM messages"));
      if (!isRemoval) return transaction.apply(db, commit);
      hasBegun = true;
      // Holds the removal open long enough for the changed draft and the text to come in, then
      // fails it as a full disk would. Both were written during an erasure that came to nothing,
      // so both must survive, the draft in its newer wording.
      await delay(50);
      throw new DOMException("No room", "QuotaExceededError");
    });
    const draft = ada.prefs.draft.of(chatId, ada.userNumber);
    draft.set({ value: "At the bay" });
    const erasing = erase(ada, chatId).catch(() => {});
    await vi.waitUntil(() => hasBegun);
    draft.set({ value: "At the bay, at nine" });
    await ada.sendText({ to: ben.userNumber, text: "being stored", isErased });
    await erasing;
    expect(await textsOf(ada, ben)).toEqual(["before", "being stored"]);
    expect(draft.get()).toMatchObject({ value: "At the bay, at nine" });
  },
);

test("what was being stored goes with its chat, though something else of that can't be erased", async () => {
  const { ada, ben, chatId } = await setScene();
  const isErased = ada.watchErasures(ada.userNumber, chatId);
  const erasing = vi.spyOn(ada.device.credentials, "eraseInternetCredentials");
  // Here the failure hits the stored credentials and not the messages. The erasure as a whole
  // rejects, yet the texts have gone, so the message that was begun before must stay out. That is
  // the opposite of the test above, where the removal itself failed.
  erasing.mockRejectedValueOnce(new DOMException("No room", "QuotaExceededError"));
  await expect(ada.eraseChatsOf(ada.userNumber)).rejects.toThrow("No room");
  await ada.sendText({ to: ben.userNumber, text: "being stored", isErased });
  expect(await textsOf(ada, ben)).toEqual([]);
});

test("of photos for several chats, an erasure under way takes only its own", async () => {
  const { ben, chatId, ...scene } = await setScene();
  // Nobody has looked at the chat since the start, or its row would be in the cache.
  const ada = await scene.ada.restart();
  const notes = chatOf(ada, ada);
  const isErased = ada.watchErasures(ada.userNumber, chatId);
  const db = await ada.getDB();
  const { transaction } = db;
  let hasErased = false;
  vi.spyOn(db, "transaction").mockImplementation(async (...commit) => {
    // Commits the removal first and then waits for 100 ms. The rows have gone, but the erasure
    // hasn't finished, and the photos are stored in that gap.
    const result = await transaction.apply(db, commit);
    if (!hasErased && commit[0].some(({ sql }) => sql.startsWith("DELETE FROM messages"))) {
      hasErased = true;
      await delay(100);
    }
    return result;
  });
  const erasing = ada.eraseChatForEveryone(chatId);
  await vi.waitUntil(() => hasErased);
  const photo = { type: Type.image, paths: [new Blob(["pixels"])] } as const;
  // Both photos go into one call, but only the one for Ben's chat carries the watch. The erasure
  // must stop that one without losing the other, so the notes end with exactly one row.
  await ada.sendAllMedia([
    { ...photo, chatId, isErased },
    { ...photo, chatId: notes },
  ]);
  await erasing;
  expect([await rowsOf(ada, ben), await rowsOf(ada, ada)]).toMatchObject([[], [{}]]);
});

test("what was begun before a reverse PIN doesn't leave while that waits for the server", async () => {
  const scene = await setScene();
  const { ada, ben, chatId } = scene;
  // An earlier one says nothing of what was written since.
  await ERASURES["by the reverse PIN"]?.(scene);
  // Starts watching after the first PIN has done its work, so a positive answer can only stem from
  // the second one.
  const isErased = ada.watchErasures(ada.userNumber, chatId);
  let answer = () => {};
  const { reportEnteredPin: report } = ada.apiService;
  // Keeps the report to the server waiting until the test releases it. The text is sent in that
  // time, when the erasure is owed but the chats may still be there.
  vi.spyOn(ada.apiService, "reportEnteredPin").mockImplementationOnce(async (...entry) => {
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    return report(...entry);
  });
  const wiping = ada.applyRversePin();
  await vi.waitUntil(() => ada.prefs.ERASURE_OWED.of(ada.userNumber).get());
  const { sent } = await ada.sendText({ to: ben.userNumber, text: "being stored", isErased });
  expect(await sent).toBe(false);
  answer();
  await wiping;
});

test("a chat that is erased before its first message leaves is listed when the partner writes", async () => {
  const { ada, ben, chatId, chatOn, bothHave } = await setScene();
  await ada.eraseChatForEveryone(chatId);
  await bothHave([]);
  const { askServer } = ada.socketService;
  const asking = vi.spyOn(ada.socketService, "askServer");
  // The real question is asked and answered, and the chat is erased before the phone gets to see
  // the answer. The answer is then out of date, so beginning the chat has to fail instead of
  // listing it.
  asking.mockImplementationOnce(async (...question) => {
    const answer = await askServer(...question);
    await ada.eraseChatForEveryone(chatId);
    return answer;
  });
  await expect(ada.ensureConversation(ben.userNumber)).rejects.toThrow("erased");
  expect(await chatOn(ada)).toBeNull();

  await say(ben, ada, "are you there?");
  await bothHave(["are you there?"]);
});

test("a chat that the partner was just beginning anew when I erased it doesn't come back, empty", async () => {
  const { server, ada, ben, chatId, chatOn, bothHave } = await setScene();
  await ada.eraseChatForEveryone(chatId);
  await bothHave([]);
  const { askServer } = ben.socketService;
  // Holds back only the event that begins the chat. Ada's erasure is made first and followed on
  // Ben's phone, and then the question still goes out, so the server gets a beginning that has
  // been overtaken.
  vi.spyOn(ben.socketService, "askServer").mockImplementation(async (eventName, data, options) => {
    if (eventName === EScoketEvents.convoConfig) {
      await aMomentAfter(ben);
      await ada.eraseChatForEveryone(chatId);
      // Else the answer may come while his phone still erases, and the chat goes a moment later.
      await eventually(() => chatOn(ben)).toBeNull();
    }
    return askServer(eventName, data, options);
  });
  await expect(ben.ensureConversation(ada.userNumber)).rejects.toThrow("erased");
  await caughtUp(server, ada);
  expect([await chatOn(ada), await chatOn(ben)]).toEqual([null, null]);
  expect(server.store.conversations.member(chatId, ada.userNumber)?.isDeleted).toBe(true);
});

test("a chat that I erase while the phone fetches it stays gone", async () => {
  const { ada, ben, chatId, chatOn } = await setScene();
  const { getSignleConversations } = ada.apiService;
  vi.spyOn(ada.apiService, "getSignleConversations").mockImplementation(async (id) => {
    // The reply is already in hand when the chat is erased, so it describes a chat that no longer
    // exists. A check made only before fetching would miss this; it has to hold when the chat is
    // stored.
    const reply = await getSignleConversations(id);
    await ada.eraseChatForMe(chatId);
    return reply;
  });
  const announced = { type: EConvoType.FETCH_ALL_CHATS, conversation: { chatId } };
  await ada.messagesService.processConversationListner({ ...announced, from: ben.userNumber });
  expect(await chatOn(ada)).toBeNull();
});

test("a chat that is erased right behind a message from a clock that runs ahead can go on", async () => {
  const { ada, ben, chatId, chatOn } = await setScene();
  // Ben's clock runs four seconds ahead, so "ahead" is stamped later than the moment at which Ada
  // erases it. It has to go, as she has seen it, while "after" from the same fast clock must come
  // in.
  ben.globalState.timeOffsetInMiliSeconds += 4000;
  await say(ben, ada, "ahead");
  await eventually(() => textsOf(ada, ben)).toEqual(["before", "ahead"]);
  await ada.eraseChatForEveryone(chatId);
  await allTold(ada);
  await say(ben, ada, "after");
  await eventually(() => textsOf(ada, ben)).toEqual(["after"]);
  await eventually(() => chatOn(ada)).not.toBeNull();
});

test("a chat that I erase without a line, by a clock that is days ahead, loses what was there, and nothing later", async () => {
  const { ada, ben, chatId, bothHave } = await setScene();
  await ada.goOffline();
  // The server has put it right once before.
  ada.globalState.timeOffsetInMiliSeconds -= 2 * DAY;
  await ada.goOnline();
  await ada.goOffline();
  await say(ben, ada, "are you there?");
  // Puts Ada's clock two days ahead while she has no line to correct it. Taken as it stands, her
  // erasure's stamp would also cover "hello?", which Ben writes only afterwards. Just "before" and
  // "are you there?" may go.
  ada.globalState.timeOffsetInMiliSeconds += 2 * DAY;
  await ada.eraseChatForEveryone(chatId);
  // Seconds later: the server's answer tells the time only to within its delay.
  ben.globalState.timeOffsetInMiliSeconds += 4000;
  await say(ben, ada, "hello?");
  await ada.goOnline();
  await bothHave(["hello?"]);
});

test("a stranger who may write no more before I answer brings back no empty chat that I erased", async () => {
  const { server, ada } = await setScene();
  const dan = await openMessenger(server, "Dan", { load });
  // Three texts without an answer use up what a stranger may write. The fourth, sent after the
  // erasure, is refused, so Ada's phone must not list an empty chat for a text that never comes.
  for (const text of ["hello", "hey", "answer me"]) await say(dan, ada, text);
  await eventually(() => textsOf(ada, dan)).toHaveLength(3);
  await ada.eraseChatForMe(chatOf(ada, dan));
  await allTold(ada);
  const restarted = await dan.restart();
  const { sent } = await restarted.sendText({ to: ada.userNumber, text: "hello?" });
  expect(await sent).toBe(false);
  await eventually(() => rowWith(restarted, ada, "hello?")).toMatchObject({
    isMessageDelivered: false,
  });
  await caughtUp(server, ada);
  expect(await ada.dbService.getConversationsbyId(chatOf(ada, dan))).toBeNull();
});

test("a text from a tunnel that waits for both my devices comes to both, though I erase the chat for me on one", async () => {
  const { server, ada, ben, chatId, chatOn } = await setScene();
  const tablet = await ada.openSecondDevice();
  await caughtUp(server, ada);
  await ben.goOffline();
  await ben.sendText({ to: ada.userNumber, text: "from a tunnel" });
  await aMomentAfter(ben);
  await say(ada, ben, "where are you?");
  await eventually(() => textsOf(tablet, ben)).toContain("where are you?");
  await caughtUp(server, tablet);
  for (const device of [ada, tablet]) await device.goOffline();
  await ben.goOnline();
  // Waits until the server has the text while both of Ada's devices are offline, so that it is
  // waiting for each of them when she erases.
  await eventually(() => rowWith(ben, ada, "from a tunnel")).toMatchObject({ isMsgSent: true });

  await ada.eraseChatForMe(chatId);
  await ada.goOnline();
  await eventually(() => textsOf(ada, ben)).toEqual(["from a tunnel"]);
  // The server must know of the erasure before the tablet returns. The tablet then gets a text
  // that is older than the erasure but was unseen where it was made, and must take it in as the
  // phone did.
  await allTold(ada);
  await tablet.goOnline();
  for (const device of [ada, tablet]) {
    await eventually(() => textsOf(device, ben)).toEqual(["from a tunnel"]);
    await eventually(() => chatOn(device)).not.toBeNull();
  }
  await eventually(() => server.store.conversations.member(chatId, ada.userNumber)).toMatchObject({
    isDeleted: false,
  });
});

test("an erasure that my other device hears of late takes the draft from before it, and no newer one", async () => {
  const { server, ada, ben, chatId, chatOn } = await setScene();
  const tablet = await ada.openSecondDevice();
  await say(ben, ada, "seen");
  await eventually(() => textsOf(tablet, ben)).toEqual(["seen"]);
  await caughtUp(server, tablet);
  await tablet.goOffline();
  const { draft, sentTexts, voiceDraft } = tablet.prefs;
  // The names follow the order of the array: `early` holds sent texts, `late` the draft and
  // `recorded` the voice draft. The first is written before the erasure's stamp, the other two
  // after it, so one erasure has to judge them one by one.
  const [early, late, recorded] = [sentTexts, draft, voiceDraft].map((it) =>
    it.of(chatId, ada.userNumber),
  );
  early?.set({ texts: { left: { value: "look at this" } } });
  await aMomentAfter(tablet);
  await ada.eraseChatForMe(chatId);
  await aMomentAfter(ada);
  late?.set({ value: "a long letter" });
  const path = `${tablet.globalState.directoryUrl}/note.m4a`;
  // A real file is written, since keeping the entry of a recording would be of no use if the file
  // behind it were deleted. The test checks both.
  await tablet.device.files.write(path, new Blob(["voice"]));
  recorded?.set({ path, originalPath: path });

  await tablet.goOnline();
  await eventually(() => textsOf(tablet, ben)).toEqual([]);
  await caughtUp(server, tablet);
  await eventually(() => early?.isStored()).toBe(false);
  expect(late?.get()).toMatchObject({ value: "a long letter" });
  expect(recorded?.get()).toMatchObject({ path });
  expect(await tablet.device.files.exists(path)).toBe(true);
  // No text is left in the chat, but the newer drafts still hold it. The reconnection that follows
  // checks that the server's list, on which the chat counts as erased, doesn't remove it after
  // all.
  expect(await chatOn(tablet)).not.toBeNull();
  await tablet.goOffline();
  await tablet.goOnline();
  await tablet.transport.conversationsMerged();
  expect(await chatOn(tablet)).not.toBeNull();
});

test("a recording from before the clock was set right goes with its chat", async () => {
  const { ada, chatId, chatOn } = await setScene();
  const note = ada.prefs.voiceDraft.of(chatId, ada.userNumber);
  const path = `${ada.globalState.directoryUrl}/note.m4a`;
  const offset = ada.prefs.timeOffsetInMiliSeconds;
  const right = offset.get();
  // Puts the clock an hour ahead, 3,600,000 ms, while the recording is noted, and back before the
  // erasure. By the clock the recording then seems to be an hour newer than the erasure, yet it
  // must go and must not keep the chat.
  offset.set(right + 3_600_000);
  note.set({ path, originalPath: path });
  offset.set(right);
  await ada.eraseChatForMe(chatId);
  expect(note.isStored()).toBe(false);
  expect(await chatOn(ada)).toBeNull();
});

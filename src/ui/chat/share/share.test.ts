import { standIn } from "@testing/engines";
import { ok } from "@testing/phones/accounts";
import { chatOf, eventually, load as loadChatter, rowsOf, textsOf } from "@testing/phones/chatting";
import {
  befriend,
  type Messenger,
  openMessenger,
  openServer,
  storeFriend,
} from "@testing/phones/messenger";
import { describe, expect, test, vi } from "vitest";
import type { PropsOfModal } from "@/core/modals";
import { ECALLSTATES, EMsgTypes } from "@/wire/enums";
import { friendProfileFrom } from "@/wire/records/friend";
import type { Target } from "./targets/target";

/**
 * The imports run when a phone is opened, and their exports are spread into one object. `Phone`
 * takes its type from the result, so a module that is added here can be used in the tests at once.
 */
async function load() {
  const { EListners } = await import("@/core/channels");
  const { subscribeTo } = await import("@/core/events");
  const { createPairSession } = await import("../pair/kind");
  const { sendWaitingCard } = await import("../session/sending");
  const opened: ReturnType<typeof createPairSession>[] = [];
  // Stands in for the navigator and the chat screen.
  subscribeTo(EListners.navigationListner, (request) => {
    // Other routes and other kinds of request are passed over. A chat that is pushed gets a
    // session, and a card that waits for it is sent without holding up the navigation.
    if (request.type !== "push" || request.routeName !== "chat" || !request.params) return;
    const session = createPairSession(request.params);
    opened.push(session);
    void sendWaitingCard(session);
  });
  return {
    opened,
    ...(await loadChatter()),
    ...(await import("@/core/alerts")),
    ...(await import("@/core/prefs")),
    ...(await import("@/core/appLock")),
    ...(await import("@/messaging/engines")),
    ...(await import("@/services/chat/opening")),
    ...(await import("@/services/session/signOut")),
    ...(await import("../session/card")),
    ...(await import("./cards/shareContact")),
    ...(await import("./forward/dispatch")),
    ...(await import("./targets/directory")),
    ...(await import("./targets/target")),
  };
}

type Phone = Messenger<Awaited<ReturnType<typeof load>>>;

/** Ben and Cleo are Ada's contacts, and strangers to each other. */
async function threePhones() {
  const server = await openServer();
  const open = (name: string) => openMessenger(server, name, { load });
  // The awaits in the array run one after another, so the phones open in this order.
  const [ada, ben, cleo] = [await open("Ada"), await open("Ben"), await open("Cleo")];
  await befriend(ada, ben);
  await befriend(ada, cleo);
  return { open, ada, ben, cleo };
}

/**
 * The record is read at the time of the call. A case that blocks or mutes somebody beforehand gets
 * a target that knows it, and one that does so afterwards gets a target that doesn't.
 */
async function targetOn(phone: Phone, { userNumber }: Phone): Promise<Target> {
  const friend = await phone.dbService.getFriendByNumber(userNumber);
  return phone.personTarget(friendProfileFrom({ ...friend }));
}

async function forward(from: Phone, to: Phone[], texts: string[]): Promise<void> {
  // A phone has no friend record of itself, so its own chat comes from `noteToSelfTarget`. That is
  // a plain value among promises, which `Promise.all` accepts.
  const targets = to.map((other) =>
    other === from ? from.noteToSelfTarget() : targetOn(from, other),
  );
  const items = texts.map((value) => ({ type: "text" as const, value }));
  await from.onSendCallBack(items, await Promise.all(targets), () => {});
}

/** Presses "Send" in every document's preview, but leaves those that are named. Gives the names as they come. */
function pressSend(phone: Phone, left: readonly string[] = []): string[] {
  const shown: string[] = [];
  phone.subscribeTo(phone.EListners.modalUpdates, async ({ modalName, showHide, props }) => {
    // The same channel also carries other modals and the hiding of this one, and neither is a
    // preview to answer.
    if (modalName !== "DocumentModal" || !showHide) return;
    const { fileName, sending, callBack } = props as PropsOfModal<"DocumentModal">;
    shown.push(fileName);
    // `callBack` follows even for a document that is left, since the sharing waits for the preview
    // to end before it goes on. For the others it comes after the sending.
    if (!left.includes(fileName)) await sending?.send({ allowDownload: true });
    callBack();
  });
  // This array is still empty when it is returned and fills as previews open, so read it after the
  // sharing has got that far.
  return shown;
}

const documentNamed = (fileName: string) =>
  ({ filePath: new File(["x"], fileName), fileName, fileType: "document" }) as const;

/**
 * Answers as the engine does when all went well: it gives back the ids of the chats in which the
 * message was stored.
 */
const toAll = async (chatIds: readonly string[]) => [...chatIds];

/**
 * Gives a waiting assertion, so each use has to be awaited.
 */
const alertsOn = (phone: Phone) =>
  eventually(() => phone.alertRequests.get().map(({ message }) => message));

describe("forwarding", () => {
  test("texts reach each chat in order, under its own timer, also a friend who is away", async () => {
    const { ada, ben, cleo } = await threePhones();
    await (await ada.sendText({ to: ben.userNumber, text: "Hello" })).sent;
    // The timer is set in one chat. Ben's copy below is therefore a "bubble" of 60, and Cleo's a
    // "normal" message of 0, though both come from the same call.
    await ada.dbService.updateConversationsbyId(chatOf(ada, ben), { bubbleMessageTimer: 60 });
    await cleo.goOffline();

    // Three items become two messages: the first loses its outer white space, and the one that is
    // blank is dropped.
    await forward(ada, [ben, cleo, ada], [" Platform 4\n", " ", "At noon"]);
    expect(ada.toastRequest.get()?.title).toBe("Forwarded to Ben, Cleo and Note to self");

    const texts = ["Platform 4", "At noon"];
    await eventually(() => textsOf(ben, ada)).toEqual(["Hello", ...texts]);
    await cleo.goOnline();
    await eventually(() => textsOf(cleo, ada)).toEqual(texts);
    expect(await textsOf(ada, ada)).toEqual(texts);
    expect((await rowsOf(ben, ada)).at(-1)).toMatchObject({ messageType: "bubble", duration: 60 });
    expect((await rowsOf(cleo, ada)).at(-1)).toMatchObject({ messageType: "normal", duration: 0 });
    // With several chats none is opened, and the toast names them instead. A single chat is
    // opened, as the next case shows.
    expect(ada.opened).toEqual([]);
  });

  test("without a connection the text waits, and its one chat opens", async () => {
    const { ada, ben } = await threePhones();
    await ada.goOffline();
    await forward(ada, [ben], ["Platform 4"]);

    await eventually(() => ada.opened.map((chat) => chat.get().chatId)).toEqual([chatOf(ada, ben)]);
    // The row exists before anything has gone out, marked as not sent. Going online delivers it
    // without another call.
    expect(await rowsOf(ada, ben)).toMatchObject([{ isMsgSent: false }]);
    await ada.goOnline();
    await eventually(() => textsOf(ben, ada)).toEqual(["Platform 4"]);
  });

  test("without a connection a picture waits too, also for oneself and for whom the server was never asked about", async () => {
    const { open, ada, ben } = await threePhones();
    // Dan isn't befriended, and Ada is offline from the next line on, so her phone can't ask the
    // server about him.
    const dan = await open("Dan");
    await ada.goOffline();
    const engine = await ada.mediaEngine.load();
    const picture = { type: EMsgTypes.image, files: [{ path: new Blob(["view"]), text: "Look" }] };
    const typesTo = async (to: Phone) => (await rowsOf(ada, to)).map(({ type }) => type);

    const own = chatOf(ada, ada);
    // The result names the chats that hold the picture. Here it is a single one, so that chat
    // opens too.
    expect(await engine.sendMediaMessageToMultipleUsers([own], picture)).toEqual([own]);
    expect(await typesTo(ada)).toEqual([EMsgTypes.image]);
    await eventually(() => ada.opened.map((chat) => chat.get().chatId)).toEqual([own]);
    const chats = [ben, ada, dan].map((to) => chatOf(ada, to));
    expect(await engine.sendMediaMessageToMultipleUsers(chats, picture)).toEqual(chats);
    for (const to of [ben, dan]) expect(await typesTo(to)).toEqual([EMsgTypes.image]);

    // Whoever has blocked the account since it was checked isn't named among those who got it.
    const bens = await ada.dbService.getFriendByNumber(ben.userNumber);
    // This changes Ada's stored record after the earlier sends had gone through. Ben is the first
    // of the three chats, so `slice(1)` expects the other two.
    await ada.dbService.addFriend({ ...bens, userNumber: ben.userNumber, isBlockedByFriend: true });
    expect(await engine.sendMediaMessageToMultipleUsers(chats, picture)).toEqual(chats.slice(1));
  });

  test("a message that never went doesn't count as sent because a forwarded one did", async () => {
    const { ada, ben } = await threePhones();
    await (await ada.sendText({ to: ben.userNumber, text: "Hello" })).sent;
    const created = String(ada.getUniqueMessageTime());
    const photo = { type: EMsgTypes.image, content: "/photo.jpg", user: ada.userNumber };
    // Written straight into the database, so this photo passes through no sending. It lies between
    // "Hello" and the forwarded text.
    await ada.dbService.addMessage({
      conversationId: chatOf(ada, ben),
      created,
      time: created,
      ...photo,
    });

    await forward(ada, [ben], ["Platform 4"]);

    const sent = async () => (await rowsOf(ada, ben)).map(({ isMsgSent }) => isMsgSent);
    // In order of time: "Hello" went, the photo didn't, "Platform 4" did. The photo's mark must
    // not change when the later text is confirmed.
    await eventually(sent).toEqual([true, false, true]);
  });

  test("whoever can't be written to is named, and the others still get theirs", async () => {
    const { open, ada, ben, cleo } = await threePhones();
    const [dan, eve] = [await open("Dan"), await open("Eve")];
    // Each of the three is refused for a different reason: Dan takes messages from everyone but
    // doesn't know Ada, Eve takes them from friends, and Ben is blocked by Ada herself.
    await ok(dan.apiService.updateUser({ allowMessages: ECALLSTATES.ALLOW_EVERYONE }));
    await ok(eve.apiService.updateUser({ allowMessages: ECALLSTATES.FRIENDS }));
    await Promise.all([storeFriend(ada, dan), storeFriend(ada, eve)]);
    const bens = await ada.dbService.getFriendByNumber(ben.userNumber);
    await ada.dbService.addFriend({ ...bens, userNumber: ben.userNumber, isBlockedByMe: true });

    const texts = ["One", "Two", "Three", "Four"];
    await forward(ada, [ben, dan, eve, cleo], texts);

    // One alert holds all the reasons. The dot doesn't match a line break, so the pattern also
    // proves that each chat has its own line, in the order of the targets.
    await alertsOn(ada).toEqual([expect.stringMatching(/blocked Ben.*\n.*Dan again.*\nEve takes/)]);
    await eventually(() => textsOf(cleo, ada)).toEqual(texts);
    // Dan gets three of the four texts, because the refusal is asked for before each one and stops
    // the fourth. Ben and Eve are refused at the first, so their chats stay empty.
    expect(await textsOf(ada, dan)).toEqual(["One", "Two", "Three"]);
    expect([...(await rowsOf(ada, ben)), ...(await rowsOf(ada, eve))]).toEqual([]);
  });

  test("a picture's preview and the picker stay until it is stored, and the picture keeps its words", async () => {
    const { ada, ben } = await threePhones();
    const [send, close] = [vi.fn(toAll), vi.fn()];
    standIn(ada.mediaEngine, { sendMediaMessageToMultipleUsers: send });
    const previews: Record<string, unknown>[] = [];
    const keptFor: unknown[] = [];
    // Keeps the props of each modal update that has some, so a case can act as the preview by
    // calling `send` and `callback` itself.
    ada.subscribeTo(
      ada.EListners.modalUpdates,
      ({ props }) => props && previews.push({ ...props }),
    );

    const file = { filePath: "/cache/a.jpg", fileName: "", fileType: "image" } as const;
    await ada.device.files.write(file.filePath, "pixels");
    // What goes is the preview's copy, and not the shared file with the camera's notes.
    const drawn = new Blob(["drawn anew"]);
    const result = { image: [{ file: drawn, text: "Look" }] };
    // Plays one round of sharing, with `meanwhile` run while the preview is open. It checks that
    // the picker's `close` and both results agree on whether the picture was stored.
    async function share(meanwhile = async () => {}): Promise<boolean> {
      // Not awaited here, because it settles after the preview's `callback`, which is called
      // further down.
      const sharing = ada.onSendCallBack([file], [await targetOn(ada, ben)], close);
      await eventually(() => previews).toHaveLength(1);
      await meanwhile();
      // Taking the preview out empties the list, so the next round waits for a preview of its own.
      const { chatId, send, callback } = previews.pop() ?? {};
      keptFor.push(chatId);
      if (typeof send !== "function" || typeof callback !== "function")
        throw new Error("No preview");
      const isStored = await send(result);
      // Checked before `callback`: the picker is closed as soon as the picture is stored, and
      // stays open if it wasn't.
      expect(close).toHaveBeenCalledTimes(isStored ? 1 : 0);
      callback();
      expect(await sharing).toBe(isStored);
      // Forgets this round's call, so the next round counts from zero again.
      close.mockClear();
      return isStored;
    }

    // Fails the first call alone. The second round falls back to `toAll` and succeeds with the
    // same picture.
    send.mockRejectedValueOnce(new DOMException("Full", "QuotaExceededError"));
    expect(await share()).toBe(false);
    await alertsOn(ada).toEqual([expect.stringContaining("room")]);
    ada.alertService.dismissAll();
    expect(await share()).toBe(true);
    // Should the app be killed, the words are in that chat.
    expect(keptFor).toEqual([chatOf(ada, ben), chatOf(ada, ben)]);
    const files = [{ path: drawn, text: "Look" }];
    expect(send).toHaveBeenLastCalledWith(
      [chatOf(ada, ben)],
      expect.objectContaining({ type: "image", files }),
    );

    // A chat that takes no message is said before anybody writes a caption, or else behind it.
    const bens = await ada.dbService.getFriendByNumber(ben.userNumber);
    const block = async () => {
      await ada.dbService.addFriend({ ...bens, userNumber: ben.userNumber, isBlockedByMe: true });
    };
    // Ben is blocked after the target was made and the preview shown, so the refusal has to come
    // from a fresh look when "Send" is pressed.
    expect(await share(block)).toBe(false);
    await alertsOn(ada).toEqual([expect.stringContaining("blocked Ben")]);
    // The two calls are the one that failed and the one that succeeded. The refused picture never
    // got as far as the engine.
    expect(send).toHaveBeenCalledTimes(2);
    // This target is read after the blocking, so the refusal comes at once: there is a second
    // alert, and no preview opens.
    expect(await ada.onSendCallBack([file], [await targetOn(ada, ben)], close)).toBe(false);
    await alertsOn(ada).toHaveLength(2);
    expect(previews).toEqual([]);
  });

  test("of several documents each has its own say, and the words beside them follow", async () => {
    const { ada, ben } = await threePhones();
    const send = vi.fn(toAll);
    standIn(ada.mediaEngine, { sendMediaMessageToMultipleUsers: send });
    pressSend(ada, ["rota.pdf"]);
    const documents = ["menu.pdf", "rota.pdf", "plan.txt"].map(documentNamed);
    const shared = [...documents, { type: "text" as const, value: "For Friday" }];

    // True although one document was left out: leaving it is the person's choice and not a
    // failure.
    expect(await ada.onSendCallBack(shared, [await targetOn(ada, ben)], () => {})).toBe(true);
    const files = send.mock.calls.map((call) => JSON.stringify(call));
    expect(files).toEqual([
      expect.stringContaining("menu.pdf"),
      expect.stringContaining("plan.txt"),
    ]);
    await eventually(() => textsOf(ben, ada)).toEqual(["For Friday"]);

    const bens = await ada.dbService.getFriendByNumber(ben.userNumber);
    // A sound file that is shared as a document falls under the setting for voice notes, so
    // "song.m4a" is refused.
    const muted = { userNumber: ben.userNumber, allowVoiceNotes: ECALLSTATES.DISABLED };
    await ada.dbService.addFriend({ ...bens, ...muted });
    const song = documentNamed("song.m4a");
    expect(await ada.onSendCallBack([song], [await targetOn(ada, ben)], () => {})).toBe(false);
    await alertsOn(ada).toEqual(["Ben isn’t taking voice notes right now."]);
  });

  test("a shared sound goes without its name and its recorder's notes", async () => {
    const { ada, ben } = await threePhones();
    // The length that the device reports for a sound, which appears below as "00:03".
    ada.device.answers.soundSeconds = 3;
    pressSend(ada);
    const fileName = "Interview with Cleo.m4a";
    // The bytes start with an ID3 tag: a header of ten bytes whose size says 3, so "Ada" belongs
    // to the tag and "voice" is the sound. Taking off 10 + 3 bytes leaves "voice", which is what
    // the stored file must hold.
    const sound = {
      ...documentNamed(fileName),
      filePath: new File(["ID3\x03\0\0\0\0\0\x03Adavoice"], fileName),
    };
    expect(await ada.onSendCallBack([sound], [await targetOn(ada, ben)], () => {})).toBe(true);

    await eventually(() => rowsOf(ben, ada)).toMatchObject([{ type: EMsgTypes.voice }]);
    // Both ends are looked at, since the name could stay in the sender's row or travel to Ben. The
    // whole row is searched, not one field.
    for (const [row] of [await rowsOf(ada, ben), await rowsOf(ben, ada)]) {
      expect(row?.imageMetaData.voiceDuration).toBe("00:03");
      expect(JSON.stringify(row)).not.toContain("Interview");
    }
    const [sent] = await rowsOf(ada, ben);
    expect(await ada.device.files.readText(`/documents/${sent?.content}`)).toBe("voice");
  });

  test("a voice note that is passed on still says that its voice was altered", async () => {
    const { ada, ben } = await threePhones();
    pressSend(ada);
    // The note is shared as a file, so nothing but these flags can tell Ben's phone that the voice
    // was altered.
    const note = { ...documentNamed("1.m4a"), wasVoiceNote: true, isVoiceAltered: true };
    expect(await ada.onSendCallBack([note], [await targetOn(ada, ben)], () => {})).toBe(true);
    await eventually(() => rowsOf(ben, ada)).toMatchObject([
      { metaData: { isVoiceAltered: true } },
    ]);
  });

  test("of several documents the next waits for the end of a lock that has come meanwhile", async () => {
    const { ada, ben } = await threePhones();
    // The lock comes up while the first document is being stored, and so before the second
    // preview.
    const send = vi.fn((chatIds: readonly string[]) => {
      ada.setPinLockShown(true);
      return toAll(chatIds);
    });
    standIn(ada.mediaEngine, { sendMediaMessageToMultipleUsers: send });
    const previews = pressSend(ada);
    const documents = ["menu.pdf", "plan.txt"].map(documentNamed);
    const sharing = ada.onSendCallBack(documents, [await targetOn(ada, ben)], () => {});
    await eventually(() => send.mock.calls).toHaveLength(1);
    // The first document is through, yet the second preview must not open over the lock.
    expect(previews).toEqual(["menu.pdf"]);
    // Lifting the lock lets the second document go on. Sending that one raises the lock again,
    // which holds up nothing, as no document follows.
    ada.setPinLockShown(false);
    await sharing;
    expect(previews).toEqual(["menu.pdf", "plan.txt"]);
  });

  test("whoever signs out a phone that still copies a file for several chats isn't told whose they are", async () => {
    const { ada, ben, cleo } = await threePhones();
    standIn(ada.mediaEngine, {
      async sendMediaMessageToMultipleUsers(chatIds) {
        // The account is gone before the engine gives its answer, so the sharing goes on under
        // nobody's name.
        await ada.signoutProcess();
        return toAll(chatIds);
      },
    });
    pressSend(ada);
    const menu = documentNamed("menu.pdf");
    const targets = [await targetOn(ada, ben), await targetOn(ada, cleo)];
    // The file counts as stored, but the toast would have named Ben and Cleo, so it stays away.
    expect(await ada.onSendCallBack([menu], targets, () => {})).toBe(true);
    expect(ada.toastRequest.get()?.title).toBeUndefined();
  });

  test("behind the reverse PIN nobody is offered", async () => {
    const { ada } = await threePhones();
    // Shows first that there are two contacts to offer, so that the empty result below can't come
    // from an empty phone.
    expect((await ada.fetchDetails()).contacts).toHaveLength(2);
    ada.setConcealing(true);
    // Flattens all the lists in the answer, so a name in any of them would fail the test.
    expect(Object.values(await ada.fetchDetails()).flat()).toEqual([]);
  });
});

describe("contact cards", () => {
  const cardsOf = async (phone: Phone, partner: Phone) =>
    (await rowsOf(phone, partner))
      .filter(({ type }) => type === EMsgTypes.shareContact)
      .map(({ content }) => JSON.parse(content));

  // Changes the name in a copy. The record in the database keeps the one it had.
  async function savedAs(phone: Phone, { userNumber }: Phone, userName: string) {
    return friendProfileFrom({
      ...(await phone.dbService.getFriendByNumber(userNumber)),
      userName,
    });
  }

  test("a card holds the number and the person's own name, from either picker", async () => {
    const { ada, ben, cleo } = await threePhones();
    const contact = await savedAs(ada, cleo, "My dentist");
    await ben.goOffline();

    // Sharing opens Ben's chat, and that session sends the first card. The next two lines send the
    // second from inside the same session, as the chat's own picker would.
    await ada.shareContact(ada.contactCardOf(contact), await targetOn(ada, ben), () => {});
    ada.opened[0]?.set({ pendingContact: contact });
    await ada.opened[0]?.sendPendingContact();

    await ben.goOnline();
    // Both ways must give the same content, with "Cleo" and not "My dentist", which is Ada's
    // private name for her.
    const card = { userNumber: cleo.userNumber, userAlias: "Cleo" };
    await eventually(() => cardsOf(ben, ada)).toEqual([card, card]);
  });

  test("a card goes to no other chat, nor later to one that didn't open", async () => {
    const { ada, ben, cleo } = await threePhones();
    const card = ada.contactCardOf(await savedAs(ada, cleo, "Cleo"));
    const openChatWith = (other: Phone) =>
      ada.openChat(chatOf(ada, other), { userNumber: other.userNumber });

    // The card is left for Ben's chat, but Cleo's is the one that opens. It must not go to her.
    ada.leaveCardFor(chatOf(ada, ben), card);
    await openChatWith(cleo);
    // While this route is current the share must not open Ben's chat, and the card mustn't stay
    // behind for when he is opened on the next line but one.
    ada.globalState.currentRoute = "QuonCaution";
    await ada.shareContact(card, await targetOn(ada, ben), () => {});
    await openChatWith(ben);

    // Written after anything that the openings could have sent.
    for (const chat of ada.opened) await chat.reload().then(() => chat.send("Hello"));
    await eventually(() => textsOf(ben, ada)).toEqual(["Hello"]);
    // Ada's own rows are searched as well, so a card that was stored but hasn't arrived would be
    // found.
    expect([...(await cardsOf(ada, ben)), ...(await cardsOf(ada, cleo))]).toEqual([]);
  });
});

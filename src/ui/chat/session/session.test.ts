/*
 * Runs whole chats between phones that share one server, and checks what each side shows, stores
 * and is alerted to. Each test starts a server of its own through `twoPhones`, opens sessions on
 * it with `openChatWith`, and then writes through the sessions or puts rows and account states
 * straight into a phone's database or the server's store. A send resolves once the message is
 * stored on its own phone, so what happens later, such as arrival at the partner, is awaited with
 * `eventually`. The groups cover writing between friends, the limits between strangers, and paging
 * through a chat too long to be held whole.
 */
import { allTold, caughtUp, chatOf, eventually } from "@testing/phones/chatting";
import { befriend, openServer, storeFriend } from "@testing/phones/messenger";
import { type ChatPhone, openChatPhone, openChatWith } from "@testing/phones/openChats";
import { describe, expect, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { ECALLSTATES, EConvoType, EMsgTypes, EScoketEvents } from "@/wire/enums";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { withAhead } from "./messageWindow";

/**
 * A new server for each call, so that no test sees another's accounts or messages. With
 * `areFriends: false` the two stay strangers, which is what brings the limits and requests into
 * play.
 */
async function twoPhones({ areFriends = true } = {}) {
  const server = await openServer();
  const ada = await openChatPhone(server, "Ada");
  const ben = await openChatPhone(server, "Ben");
  if (areFriends) await befriend(ada, ben);
  return { server, ada, ben };
}

/**
 * A session's `messages` run from newest to oldest, so the first one is the newest. `texts()` runs
 * the other way, as the tests that compare both show. An empty chat throws here, so that a test
 * fails at the cause and not later on an undefined message.
 */
function newestOf(chat: { get(): { messages: readonly MessageRecord[] } }): MessageRecord {
  const [newest] = chat.get().messages;
  if (!newest) throw new Error("The chat is empty");
  return newest;
}

/** Photos as the preview hands them over, with these captions. */
function photos(...captions: string[]) {
  // The caption is also the content of the file, which gives photos with different captions
  // different bytes.
  const image = captions.map((text) => ({ file: new Blob([text]), width: 1, height: 1, text }));
  const choices = { allowDownload: true, viewOnce: false, bubbleDuration: 0 };
  return { image, ...choices, compressionQuality: "COMPRESSED", metaCompression: null } as const;
}

/** The captions of a chat's photos, in the order in which they were written. */
async function photosOn(phone: ChatPhone, partner: ChatPhone): Promise<string[]> {
  // Reads the phone's database and not an open chat, so it tells what was stored even when no
  // session shows it.
  const rows = await phone.dbService.getMessagebyChatId(chatOf(phone, partner));
  // `created` is a string, hence the conversion: compared as text, "1000" would come before "999".
  return rows
    .filter(({ type }) => type === EMsgTypes.image)
    .toSorted((one, other) => Number(one.created) - Number(other.created))
    .map(({ content }) => visualContentOf(content).text ?? "");
}

describe("writing", () => {
  test("quick messages arrive in order, and only the first quotes", async () => {
    const { ada, ben } = await twoPhones();
    const [adas, bens] = [await openChatWith(ada, ben), await openChatWith(ben, ada)];
    // Nothing is left of this after trimming, so `send` returns before it draws a bubble or asks
    // whether one may write.
    expect(await bens.send(" \n ")).toBe(false);
    await bens.send(" Lunch?\n");
    await eventually(adas.texts).toEqual(["Lunch?"]);

    const question = newestOf(adas);
    adas.reply(question);
    // Both begin in the same turn. The first takes the pending reply and clears it before it waits
    // for anything, so the second finds none to quote.
    await Promise.all([adas.send("Yes"), adas.send("At one")]);

    await eventually(bens.texts).toEqual(["Lunch?", "Yes", "At one"]);
    // Newest first: "At one", "Yes", "Lunch?". Only the middle one, which was sent first of the
    // two answers, may carry the quote.
    const quoted = bens.get().messages.map(({ metaData }) => metaData.replyingTo);
    expect(quoted).toEqual([undefined, question.created, undefined]);
    // `toBe` asks for the very same object: a message that hasn't changed keeps its record while
    // newer ones are added in front of it.
    expect(adas.get().messages.at(-1)).toBe(question);
  });

  test("a text stands in the list while it is stored, once, and goes if that fails", async () => {
    const { ada, ben } = await twoPhones();
    const [adas, bens] = [await openChatWith(ada, ben), await openChatWith(ben, ada)];
    // What the list draws, newest first: the stored messages merged with those that are only shown
    // ahead.
    const shown = () => {
      const { messages, shownAhead } = adas.get();
      return withAhead(messages, shownAhead).map(({ content }) => content);
    };
    // The real function, taken before the spy stands in its place, so that the held call goes
    // straight to it.
    const { addMessage } = ada.dbService;
    const storing = vi.spyOn(ada.dbService, "addMessage");
    // Brings the promise's resolver out, so that the test decides when the storing goes on.
    let goOn = () => {};
    const held = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    storing.mockImplementationOnce((...message) => held.then(() => addMessage(...message)));
    const sending = adas.send("Lunch?");
    // Read without waiting for anything: the bubble has to be there by the time the call to `send`
    // gives back its promise.
    expect(shown()).toEqual(["Lunch?"]);
    // What comes meanwhile was written later, and stays below.
    await bens.send("Hungry?");
    await eventually(shown).toEqual(["Hungry?", "Lunch?"]);
    goOn();
    expect(await sending).toBe(true);
    // After a successful store the entry stays, marked as stored, until the list has the message
    // itself. Removing it earlier would make the bubble vanish for a moment.
    await eventually(() => adas.get().shownAhead).toEqual([]);
    // The same two messages in both: `shown` starts with the newest and `texts` with the oldest. A
    // leftover entry would show "Lunch?" twice in the first.
    expect([shown(), adas.texts()]).toEqual([
      ["Hungry?", "Lunch?"],
      ["Lunch?", "Hungry?"],
    ]);

    // Fails one store only. The rejection passes through the `finally` of `sendShown`, which takes
    // the bubble out, and ends in `sendWithReply`, which answers false.
    storing.mockRejectedValueOnce(new DOMException("Full", "QuotaExceededError"));
    const failing = adas.send("At one");
    expect(shown()).toContain("At one");
    // The array is filled from left to right, so the list is read only after the send has failed.
    expect([await failing, shown()]).toEqual([false, ["Hungry?", "Lunch?"]]);
  });

  test("what was begun before another account signed in stays with its author", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    const sending = [adas.send("Lunch?"), ada.sendPreviewedPhotos(adas, photos("Here"))];
    // Both sends have begun and neither has been awaited, so their storing goes on while another
    // account is the current one.
    ada.globalState.currentUser = "300000009";
    expect(await Promise.all(sending)).toEqual([true, true]);
    // The chat in which the messages would have landed, had the sender been read anew from the
    // current account. It has to stay empty.
    const others = createChatID("300000009", ben.userNumber);
    expect(await ada.dbService.getMessagebyChatId(others)).toEqual([]);
    ada.globalState.currentUser = ada.userNumber;
    const stored = await ada.dbService.getMessagebyChatId(chatOf(ada, ben));
    expect(stored.map(({ type }) => type)).toEqual([EMsgTypes.text, EMsgTypes.image]);
  });

  test("a text whose id an earlier message has stands in the list once", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    await adas.send("Lunch?");
    await eventually(() => newestOf(adas).lastDelivered).toBeTruthy();
    await ada.goOffline();
    // Keeps the highest count seen at any change, since a bubble that is doubled for a moment
    // would be gone from the final state.
    const most = { shown: 0 };
    adas.subscribe(() => {
      const { messages, shownAhead } = adas.get();
      const shown = withAhead(messages, shownAhead).filter(({ content }) => content === "At one");
      most.shown = Math.max(most.shown, shown.length);
    });
    // The first attempt hears that the id is taken, and stores nothing. The message then comes
    // under another `created`, so `sendShown` must drop its entry: kept under the old id, it would
    // stand beside the stored message as a second bubble.
    vi.spyOn(ada.dbService, "addMessage").mockResolvedValueOnce("alreadyStored");
    expect(await adas.send("At one")).toBe(true);
    await eventually(() => adas.texts()).toEqual(["Lunch?", "At one"]);
    await eventually(() => adas.get().shownAhead).toEqual([]);
    expect(most.shown).toBe(1);
  });

  test("photos are stored together or not at all, which is said once, and arrive in order", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    await adas.send("Look");
    await eventually(() => adas.get().chat.id).toBeTruthy();
    const { files } = ada.device;
    const filesOf = () => files.list("/documents/Yarvo");

    // Bound to its object, since the mock below calls it as a plain function.
    const write = files.write.bind(files);
    const diskFull = new DOMException("Full", "QuotaExceededError");
    // Two writes go through and the third fails, so the failure comes when there already are files
    // to take back.
    const writing = vi.spyOn(files, "write").mockImplementationOnce(write);
    writing.mockImplementationOnce(write).mockRejectedValueOnce(diskFull);
    // Forgets what the preview has kept of the captions, should the app be killed.
    const onStoring = vi.fn(filesOf);
    // The same photos serve both attempts, as they would when the person presses again after
    // making room.
    const three = photos("one", "two", "three");
    expect(await ada.sendPreviewedPhotos(adas, three, onStoring)).toBe(false);
    // Neither rows nor files: the two photos that had been written are removed again along with
    // the attempt.
    expect([await photosOn(ada, ben), await filesOf()]).toEqual([[], []]);
    // The captions must outlive a failed attempt, or a kill after it would lose them.
    expect(onStoring).not.toHaveBeenCalled();
    // An array in `toMatchObject` must also have the same length, so this allows one alert and not
    // one for each photo.
    await eventually(() => ada.alertRequests.get()).toMatchObject([
      { message: expect.stringMatching(/^Nothing was sent.*room on your phone/) },
    ]);

    expect(await ada.sendPreviewedPhotos(adas, three, onStoring)).toBe(true);
    // The mock listed the files at the moment it was called. Three of them prove that the captions
    // were forgotten only after everything had been written. The first result belongs to this
    // attempt, as the failed one made no call.
    expect(await onStoring.mock.results[0]?.value).toHaveLength(3);
    expect(await photosOn(ada, ben)).toEqual(["one", "two", "three"]);
    await eventually(() => photosOn(ben, ada)).toEqual(["one", "two", "three"]);
  });

  test("whatever closes a chat under the preview of its photos is said once, and they stay there", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    // The open state, kept so that each case below can start from it again.
    const { peer, chat, limits } = adas.get();
    // Changes one trait of the partner and copies the rest, since `set` is given a whole `peer`.
    const closed = (change: Partial<typeof peer.person>) => ({
      peer: { ...peer, person: { ...peer.person, ...change } },
    });
    const lock = { chatLockedFor: { [ada.userNumber]: true } };
    // Each row has a change that closes the chat and words that only fit its own reason, so that
    // an alert for another reason fails the case.
    for (const [change, words] of [
      [closed({ isBlockedByMe: true }), /Unblock/],
      [closed({ isBlockedByFriend: true }), /isn’t taking messages/],
      [
        { ...closed({ imHisFriend: false }), limits: { ...limits, isUnknownLimitReached: true } },
        /reply/,
      ],
      [{ chat: { ...chat, ...lock } }, /screenshot/],
    ] as const) {
      // The open state goes first and the change over it. Without that, the block from the first
      // row would still hold in the later ones and hide their reasons.
      adas.set({ peer, chat, limits, ...change });
      ada.alertRequests.set([]);
      // False tells the preview that nothing was stored, so it must keep the photos.
      expect(await ada.sendPreviewedPhotos(adas, photos("The only copy"))).toBe(false);
      const alerts = () => ada.alertRequests.get().map(({ message }) => message);
      // Compared as a whole list, so a second alert for the same refusal would fail.
      await eventually(alerts).toEqual([expect.stringMatching(words)]);
    }
  });

  test("a bubble whose code is stuck on the line holds up neither its message nor the next", async () => {
    const { ada, ben } = await twoPhones();
    const [adas, bens] = [await openChatWith(ada, ben), await openChatWith(ben, ada)];
    // A promise that never settles, like a download that hangs without an error.
    const load = vi.fn(() => new Promise<void>(() => {}));
    ada.loadWith(EMsgTypes.image, load);
    expect(await ada.sendPreviewedPhotos(adas, photos("one"))).toBe(true);
    // The message is in the list although the code that draws its kind never arrives.
    await eventually(() => adas.get().messages.map(({ type }) => type)).toEqual([EMsgTypes.image]);
    await bens.send("Nice");
    await eventually(() => adas.texts().at(-1)).toBe("Nice");
    // Nobody waits for it a second time.
    expect(load).toHaveBeenCalledOnce();
  });

  test("whoever looks at a stranger's chat accepts no request that has shown nowhere yet", async () => {
    const { server, ada, ben } = await twoPhones({ areFriends: false });
    server.store.accounts.update(ben.userNumber, { allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
    const chatId = chatOf(ada, ben);
    // Opens the chat on the server by the bare event, with no message in it, so there is nothing
    // that Ben could have seen.
    const ahead = { type: EConvoType.CREATE, to: ben.userNumber, conversation: { chatId } };
    await ada.socketService.emitAndWait(EScoketEvents.convoConfig, ahead);

    const bens = await openChatWith(ben, ada);
    await eventually(() => bens.get().isChatExist).toBe(true);
    // What is checked next is that nothing happened, which would also hold if it were asked too
    // early.
    await caughtUp(server, ben);
    const isRequest = () => server.store.conversations.member(chatId, ben.userNumber)?.isSpam;
    // Having the chat open isn't consent: it stays a request until there is something to answer.
    expect(isRequest()).toBe(true);
    await bens.send("Do I know you?");
    // His own message is what accepts the request.
    await eventually(isRequest).toBe(false);
  });

  test("a chat under another keeps receiving, and sends to its own partner", async () => {
    const { server, ada, ben } = await twoPhones();
    const cleo = await openChatPhone(server, "Cleo");
    await befriend(ada, cleo);
    const bens = await openChatWith(ben, ada);
    const below = await openChatWith(ada, ben);
    // Out of focus but not closed, as when another screen lies on top: the session still takes in
    // messages but no longer counts them as read.
    below.blur();
    const above = await openChatWith(ada, cleo);

    await bens.send("Still there?");
    await eventually(below.texts).toEqual(["Still there?"]);
    const unread = () => ada.dbService.getConversationsCountbyId(chatOf(ada, ben));
    // The message is in the list of the lower chat and nevertheless unread, since its person is
    // looking at another one.
    await eventually(unread).toBe(1);
    above.close();
    // Back in sight, the same session goes on without being opened anew, and must still write to
    // Ben and not to Cleo.
    below.focus();
    await below.send("Yes");

    await eventually(bens.texts).toEqual(["Still there?", "Yes"]);
    await eventually(unread).toBe(0);
    // Cleo's chat was open when Ben's message came, and must have taken none of it.
    expect(above.texts()).toEqual([]);
  });

  // Three ways of not seeing an open chat. In each, a message still comes into the list, and only
  // the reading of it is put off.
  test.each(["a call covers the chat", "a profile covers the chat", "nobody is at the phone"])(
    "what arrives while %s is unread until the person is back",
    async (what) => {
      const { ada, ben } = await twoPhones();
      const bens = await openChatWith(ben, ada);
      const adas = await openChatWith(ada, ben);
      const unread = () => ada.dbService.getConversationsCountbyId(chatOf(ada, ben));
      const isCall = what.startsWith("a call");
      const isAlone = what.startsWith("nobody");
      if (isCall) ada.callState.set({ answerdCall: true, isCallLayerVisible: true });
      else if (isAlone) ada.device.setAttention(false);
      else adas.blur();
      await bens.send("Here is the address");
      await eventually(adas.texts).toEqual(["Here is the address"]);
      await eventually(unread).toBe(1);

      // Undoes just what was done above. For the call it is enough that its layer is hidden; the
      // test reports no hang-up.
      if (isCall) ada.callState.set({ isCallLayerVisible: false });
      else if (isAlone) ada.device.setAttention(true);
      else adas.focus();
      await eventually(unread).toBe(0);
    },
  );

  test("an open chat sounds once for a message, once for all that a short break held up, and not for what its person isn't told of", async () => {
    const { ada, ben } = await twoPhones();
    const [adas, bens] = [await openChatWith(ada, ben), await openChatWith(ben, ada)];
    // Counts all sounds since the phone was opened, so the numbers expected below are running
    // totals: 1, then 2, then still 2.
    const sounds = () => ada.device.acts.filter(([act]) => act === "play").length;
    await bens.send("Lunch?");
    await eventually(adas.texts).toEqual(["Lunch?"]);
    await eventually(sounds).toBe(1);

    await ada.goOffline();
    await bens.send("At one?");
    await bens.send("Or at two?");
    const sent = { content: "Or at two?", isMsgSent: true };
    // Ben's second message has to be sent before Ada returns. Otherwise it could arrive alone,
    // after the break, and sound for itself.
    await eventually(() => newestOf(bens)).toMatchObject(sent);
    await ada.goOnline();
    await eventually(adas.texts).toEqual(["Lunch?", "At one?", "Or at two?"]);
    // Two messages came and one sound was added.
    await eventually(sounds).toBe(2);

    // From here on the chat is muted. The message after it must show up in the list without adding
    // a sound.
    await ada.dbService.updateConversationsbyId(chatOf(ada, ben), { mutedAt: Date.now() });
    ada.device.setAhead(false);
    await bens.send("Hello?");
    await eventually(() => adas.texts().at(-1)).toBe("Hello?");
    expect(sounds()).toBe(2);
  });

  test("a sent message sounds, unless the phone was locked before it was stored", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    const sounds = () => ada.device.acts.filter(([act]) => act === "play").length;
    await adas.send("Lunch?");
    // No waiting is needed: the sound is started before `send` resolves.
    expect(sounds()).toBe(1);
    const sending = adas.send("At one?");
    // Comes in the same turn as the send, so before its storing has ended.
    ada.setPinLockShown(true);
    // The message is stored all the same, and the count stays at the one sound of "Lunch?".
    expect([await sending, sounds()]).toEqual([true, 1]);
  });

  test("a reaction that came meanwhile leaves no dot once the person is back", async () => {
    const { ada, ben } = await twoPhones();
    const [adas, bens] = [await openChatWith(ada, ben), await openChatWith(ben, ada)];
    await adas.send("Here is the address");
    await eventually(bens.texts).toEqual(["Here is the address"]);
    // The dot is kept with the chat's last message on the phone, not in the session, so it is read
    // from there.
    const hasDot = () =>
      ada.dbService.getLastMessageForChatInPreferences(chatOf(ada, ben))?.dotBadge;
    // A visible call covers the chat, which is what lets the reaction count as unseen although the
    // session has focus.
    ada.callState.set({ answerdCall: true, isCallLayerVisible: true });
    await bens.kind.react(bens.get(), newestOf(bens), "laugh");
    await eventually(hasDot).toBe(true);

    ada.callState.set({ isCallLayerVisible: false });
    await eventually(hasDot).toBe(false);
  });

  test("a message that was refused leaves no dot once its author is back", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    await adas.send("Here is the address");
    // The send has to be over first, so that its own outcome doesn't mix with the refusal that is
    // written below.
    await eventually(() => adas.get().newest?.isMsgSent).toBe(true);
    const hasNews = () => ada.dbService.hasNews(chatOf(ada, ben));
    // Marks the message as refused directly in the database, so the same refusal can be played
    // once with the chat in sight and once without.
    const refuse = () => ada.dbService.updateMessageRefused(newestOf(adas), ada.userNumber);
    await refuse();
    // She is looking at the chat and sees the refusal, so it is no news to her.
    expect(await hasNews()).toBe(false);
    adas.blur();
    await refuse();
    expect(await hasNews()).toBe(true);
    adas.focus();
    await eventually(hasNews).toBe(false);
  });

  test.each(["stays open", "is opened again"])(
    "a timer picked before the chat exists reaches the server, when the chat %s",
    async (how) => {
      const { ada, ben } = await twoPhones();
      let adas = await openChatWith(ada, ben);
      // Set before any message, when there is no chat on the server that could take the timer.
      adas.setBubbleDuration(30);
      ada.goOffline();
      await adas.send("Burn this");
      // Closing drops the session with its state, so in this case the timer must come from what
      // the phone has stored.
      if (how === "is opened again") {
        adas.close();
        adas = await openChatWith(ada, ben);
      }
      await ada.goOnline();

      const bens = await openChatWith(ben, ada);
      // The message itself carries the timer, and the line after this checks that the chat has
      // taken it on as well.
      await eventually(() => bens.get().newest).toMatchObject({
        messageType: "bubble",
        duration: 30,
      });
      await eventually(() => bens.get().bubbleDuration).toBe(30);
      expect(adas.get().bubbleDuration).toBe(30);
    },
  );

  test("a message that can't be stored is refused aloud, and keeps its quote", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    await adas.send("First");
    await eventually(() => adas.get().newest).toMatchObject({ isMsgSent: true });
    adas.reply(newestOf(adas));

    // Full only while "Second" is being stored, since "First" must be there to be quoted.
    ada.device.setDiskFull(true);
    expect(await adas.send("Second")).toBe(false);
    ada.device.setDiskFull(false);

    await eventually(() => JSON.stringify(ada.alertRequests.get())).toContain("Free some space");
    // The reply is cleared as the send begins and put back when storing fails, unless another one
    // has been picked by then.
    expect(adas.get().replyingTo?.content).toBe("First");
  });

  test("an erased message leaves the quote, the selection and the hits", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    await adas.send("Secret");
    await adas.reload();
    const secret = newestOf(adas);
    adas.reply(secret);
    adas.toggleSelected(secret);
    // Now the record is held in three places outside the list: as the quote, in the selection and
    // among the hits.
    adas.set({ search: { isOpen: true, position: 0, text: "Sec", hits: [secret] } });

    // Goes past the session, as an erasure from elsewhere would, so only the reload can tell it.
    await ada.dbService.getAnddeleteMessagesByArrayIds(secret.conversationId, [secret.created]);
    await adas.reload();

    // Looks through the whole state at once. The search text "Sec" may stay, as it doesn't contain
    // the whole word.
    expect(JSON.stringify(adas.get())).not.toContain("Secret");
  });

  test("a chat whose newest message was erased keeps its place in the list when it is opened", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    await adas.send("First");
    await adas.send("Oops");
    await eventually(() => adas.get().isChatExist).toBe(true);
    await eventually(() => adas.get().newest?.isMsgSent).toBe(true);
    // The last entry is the oldest, so this is the time of "First". The default only satisfies the
    // types, as an empty chat would already throw.
    const [{ time: first } = newestOf(adas)] = adas.get().messages.slice(-1);
    await ada.dbService.deleteMessagebyCreated(newestOf(adas));
    await ada.dbService.setLastMessageOnMessageDelete(chatOf(ada, ben));
    adas.close();

    const reopened = await openChatWith(ada, ben);
    await eventually(() => reopened.get().isChatExist).toBe(true);
    const chat = await ada.dbService.getConversationsbyId(chatOf(ada, ben));
    // The chat is sorted by the message that is now its newest. Opening it must not raise that to
    // the present.
    expect(chat?.updated).toBe(first);
  });

  test("the newest of the calls and notices stays marked when the chat has opened", async () => {
    const { ada, ben } = await twoPhones();
    const { missedCall, screenShot } = EMsgTypes;
    // The index is added to the current time, which gives each row its own id and makes the
    // screenshot, at +3, the newest.
    for (const [at, type] of [missedCall, missedCall, missedCall, screenShot].entries()) {
      const created = String(Date.now() + at);
      const notice = { created, time: created, type, user: ben.userNumber, content: "" };
      await ada.dbService.addMessage({ ...notice, conversationId: chatOf(ada, ben) });
    }
    const adas = await openChatWith(ada, ben);
    const marked = () => adas.get().lastLogCreated;
    // Read without `eventually`: the mark must be right as soon as the chat has opened, and not
    // only after the reload below.
    expect(marked()).toBe(newestOf(adas).created);
    await adas.reload();
    expect(marked()).toBe(newestOf(adas).created);
  });

  test("an edit and a resend reach the partner with its reaction, a double press once", async () => {
    const { ada, ben } = await twoPhones();
    const [adas, bens] = [await openChatWith(ada, ben), await openChatWith(ben, ada)];
    await adas.send("At sevn");
    await eventually(bens.texts).toEqual(["At sevn"]);
    adas.edit(newestOf(adas));
    await adas.submitEdit("At seven");
    // Her own bubble is in sight again, and not with the old words.
    expect(adas.texts()).toEqual(["At seven"]);
    await eventually(bens.texts).toEqual(["At seven"]);

    // A day back in milliseconds, so the failed message starts out above "At seven". Sent again,
    // it has to end up below it.
    const yesterday = String(Date.now() - 86_400_000);
    const failed = { ...newestOf(adas), created: yesterday, time: yesterday, content: "Lost" };
    // Stored and refused by hand, so it never went to the server and Ben can only get it from the
    // resend.
    await ada.dbService.addMessage(failed);
    await ada.dbService.updateMessageRefused(failed, ada.userNumber);
    await adas.kind.react(adas.get(), failed, "laugh");
    await adas.reload();
    // Collects how often "Lost" stands in the list at each change. The set must end up as just 1:
    // a 0 would mean that it vanished for a moment, a 2 that it was doubled.
    const lostRows = new Set<number>();
    adas.subscribe(() => lostRows.add(adas.texts().filter((text) => text === "Lost").length));
    // Started together, so the second press comes while the first is still under way.
    await Promise.all([adas.resend(failed), adas.resend(failed)]);
    await adas.send("Done");

    await eventually(bens.texts).toEqual(["At seven", "Lost", "Done"]);
    await eventually(adas.texts).toEqual(["At seven", "Lost", "Done"]);
    const reactionsAtBens = () => bens.get().messages.map(({ reactions }) => reactions);
    // The reaction was given before the resend, when Ben didn't have the message, so it has to
    // travel with it.
    await eventually(reactionsAtBens).toEqual([{}, { laugh: [ada.userNumber] }, {}]);
    expect(lostRows).toEqual(new Set([1]));
    // No press may leave its mark behind once the resend is over.
    await eventually(ada.activeResendMessages.get).toEqual(new Set());
  });

  test("a photo whose file can't be had stays as it was when it is to be sent again", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    await ada.sendPreviewedPhotos(adas, photos("A view"));
    await eventually(() => adas.get().newest?.isMsgSent).toBe(true);
    const photo = newestOf(adas);
    // A photo whose file is only to be had from a path that leads nowhere, so sending it again
    // must fail at fetching it.
    const content = JSON.stringify({ text: "Another", path: "https://yarvo.example/gone" });
    const failed = { ...photo, created: "1000", time: "1000", content };
    await ada.dbService.addMessage(failed);
    await ada.dbService.updateMessageRefused(failed, ada.userNumber);

    await adas.resend(failed);

    // Neither the time nor the refusal has changed, so it keeps its place and can still be seen as
    // failed.
    const asBefore = { time: "1000", isMessageDelivered: false };
    expect(await ada.dbService.getMessagebyCreated(failed)).toMatchObject(asBefore);
    await eventually(() => ada.alertRequests.get()).toHaveLength(1);
  });

  test("an edit that is being stored leaves the next one in the field", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    for (const text of ["At sevn", "Bring cke"]) await adas.send(text);
    await eventually(adas.texts).toEqual(["At sevn", "Bring cke"]);
    // Newest first, so "Bring cke" comes before "At sevn". The defaults give `edit` a null instead
    // of undefined.
    const [cake = null, time = null] = adas.get().messages;
    adas.edit(time);
    // Not awaited, so that the next edit begins while this one is being stored.
    const storing = adas.submitEdit("At seven");
    adas.edit(cake);
    await storing;
    // Ending the first edit may only empty the field if it still holds that edit.
    expect(adas.get().editing).toBe(cake);
  });

  test("a text that is sent again stands for its chat in the list", async () => {
    const { ada, ben } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    await adas.send("At seven");
    await eventually(() => adas.get().newest?.isMsgSent).toBe(true);
    await ada.dbService.updateMessageRefused(newestOf(adas), ada.userNumber);

    await adas.resend(newestOf(adas));
    // Read after the resend, so it is the time that the message has now, and which its chat must
    // take over in both places below.
    const { time } = newestOf(adas);
    const chatId = chatOf(ada, ben);
    expect(ada.dbService.getLastMessageForChatInPreferences(chatId)).toMatchObject({ time });
    const updated = async () => (await ada.dbService.getConversationsbyId(chatId))?.updated;
    await eventually(updated).toBe(time);
  });
});

describe("strangers", () => {
  // Each row has a setting of the partner, as many texts as a stranger may send under it, and the
  // limit that the last one reaches: two texts in the first, three in the second.
  test.each([
    [ECALLSTATES.ALLOW_CONTACT_REQ, ["One", "Two"], "isMsgLimitExceeded"],
    [ECALLSTATES.ALLOW_EVERYONE, ["One", "Two", "Three"], "isUnknownLimitReached"],
  ] as const)("%s: the limit holds until the answer", async (allowMessages, texts, limit) => {
    const { ada, ben } = await twoPhones({ areFriends: false });
    await ben.apiService.updateUser({ allowMessages });
    await storeFriend(ada, ben);
    const adas = await openChatWith(ada, ben);
    for (const text of texts) {
      // Checked before each text, so the limit may not come a message too early.
      expect(adas.get().limits[limit]).toBe(false);
      await adas.send(text);
      await adas.reload();
    }
    expect(adas.get().limits[limit]).toBe(true);
    // A note that came after the first drawing would push the messages up.
    expect((await openChatWith(ada, ben)).get().limits).toEqual(adas.get().limits);

    await eventually(() => ben.dbService.getMessagebyChatId(chatOf(ada, ben))).toHaveLength(
      texts.length,
    );
    const bens = await openChatWith(ben, ada);
    // Only the first setting makes the chat a request on Ben's side; in the second it is an
    // ordinary chat from the start.
    expect(bens.get().isSpamChat).toBe(limit === "isMsgLimitExceeded");
    await bens.send("Hello");

    // An answer lifts the limit for the stranger and ends the request for the one who answered.
    await eventually(() => adas.get().limits[limit]).toBe(false);
    expect(bens.get().isSpamChat).toBe(false);
  });

  // The flag says whether the owner has blocked the stranger, and so also whether the chat must
  // still be a request at the end.
  test.each([
    ["is accepted", false],
    ["stays declined while he is blocked", true],
  ])(
    "a stranger's declined request to whose chat its owner comes back %s",
    async (_, isBlocked) => {
      const { server, ada, ben } = await twoPhones({ areFriends: false });
      const { conversations } = server.store;
      const chatId = chatOf(ada, ben);
      conversations.open(ada.userNumber, ben.userNumber);
      const isSpam = () => conversations.member(chatId, ben.userNumber)?.isSpam;
      // The state after a declined request, written straight into the server's store: Ada has used
      // one of her first messages, and Ben has the chat marked as a request and deleted.
      conversations.updateMember(chatId, ada.userNumber, { firstMessages: ["1"] });
      conversations.updateMember(chatId, ben.userNumber, { isSpam: true, isDeleted: true });
      if (isBlocked) await ben.apiService.blockFriend({ friendNumber: ada.userNumber });
      await storeFriend(ben, ada);

      const bens = await openChatWith(ben, ada);
      await eventually(() => bens.get().isChatExist).toBe(true);
      await bens.reload();
      // Lets Ben's phone tell the server what it has to tell. In the blocked case nothing may
      // change, which could otherwise pass just because it was too early.
      await allTold(ben);
      expect(isSpam()).toBe(isBlocked);
    },
  );

  test("the server's count holds, whatever is left of it here, and its refusal closes the field", async () => {
    const { server, ada, ben } = await twoPhones({ areFriends: false });
    await storeFriend(ada, ben);
    const adas = await openChatWith(ada, ben);
    const { conversations } = server.store;
    const chatId = chatOf(ada, ben);
    for (const text of ["One", "Two"]) await adas.send(text);
    await eventually(() => adas.get().newest?.isMsgSent).toBe(true);
    await ada.dbService.deleteMessagebyCreated(newestOf(adas));
    // Two were sent, so one is left of three. Counting the rows on the phone, of which only one
    // remains, would give two.
    await eventually(() => adas.get().limits.left).toBe(1);

    // Something went from another device that this one hasn't heard of.
    const firstMessages = ["1", "2", "3"];
    conversations.updateMember(chatId, ada.userNumber, { firstMessages });
    // The phone believes that one is left and lets it go. The server has counted three already and
    // refuses it.
    await adas.send("Three");
    await eventually(() => newestOf(adas).isMessageDelivered).toBe(false);
    await eventually(() => adas.get().limits.isUnknownLimitReached).toBe(true);
    // Now the phone knows too, so this one is turned away before it is stored.
    expect(await adas.send("Four")).toBe(false);

    const upTo = Number(newestOf(adas).created);
    // Erases every message that could be counted here, so the session opened next can't work out
    // the limit from its own rows.
    await ada.dbService.eraseChatUpTo(chatId, { upTo }, ada.userNumber);
    const anew = await openChatWith(ada, ben);
    await eventually(() => anew.get().limits.isUnknownLimitReached).toBe(true);
  });

  test.each([
    [ECALLSTATES.ALLOW_CONTACT_REQ, ["one", "two"], 1],
    [ECALLSTATES.ALLOW_EVERYONE, ["one", "two", "three"], 0],
  ] as const)("%s: of many photos that begin a chat, only so many go", async (...row) => {
    // Which photos go, and how many alerts Ada gets for those that don't.
    const [allowMessages, going, alerts] = row;
    const { ada, ben } = await twoPhones({ areFriends: false });
    await ben.apiService.updateUser({ allowMessages });
    await storeFriend(ada, ben);
    const adas = await openChatWith(ada, ben);

    // True although some were left behind, since it says whether anything was stored. `sendFiles`
    // keeps the shortfall apart, in `isWhole`.
    expect(await ada.sendPreviewedPhotos(adas, photos("one", "two", "three", "four"))).toBe(true);

    // The first ones in their order, on her own phone as well: what may not go isn't stored as
    // failed.
    expect(await photosOn(ada, ben)).toEqual(going);
    await eventually(() => photosOn(ben, ada)).toEqual(going);
    // Here an alert says it, since the foot of the chat doesn't.
    await eventually(() => ada.alertRequests.get()).toHaveLength(alerts);
  });
});

describe("a long chat", () => {
  // More than twice the 300 messages that the chat may hold at once, so it can't pass by loading
  // everything.
  const TOTAL = 700;
  // One second apart and in the past, so number 150 has the id 1700000150000 and anything sent
  // during a test is newer than all of them.
  const timeOf = (n: number) => String(1_700_000_000_000 + n * 1000);

  async function longChat() {
    const { ada, ben } = await twoPhones();
    const add = (numbers: number[]) =>
      ada.dbService.addMessages(
        numbers.map((n) => ({
          conversationId: chatOf(ada, ben),
          created: timeOf(n),
          time: timeOf(n),
          type: "text",
          user: ben.userNumber,
          content: String(n),
        })),
      );
    // The content is the message's own number, so the texts show at once whether one is missing,
    // doubled or out of place.
    await add(Array.from({ length: TOTAL }, (_, n) => n));
    return { add, chat: await openChatWith(ada, ben) };
  }

  test("pages through every message both ways, and holds only a stretch", async () => {
    const { chat } = await longChat();
    // First up to the oldest, then back down. Loading older ones is told where the held stretch
    // ends, which has to be read anew for each page.
    for (const [hasMore, load] of [
      ["hasOlder", () => chat.loadOlder(chat.get().messages.at(-1)?.created)],
      ["hasNewer", chat.loadNewer],
    ] as const) {
      const seen = new Set(chat.texts());
      while (chat.get()[hasMore]) {
        // Reloads begin before and after the page in the same turn. None of them may undo what the
        // page has brought, or the loop would skip messages or never end.
        await Promise.all([chat.reload(), load(), chat.reload()]);
        // On the way down, lets go of what lies before the newest held message, so the stretch
        // doesn't keep growing.
        if (hasMore === "hasNewer") await chat.forgetBefore(newestOf(chat).created);
        const held = chat.texts().map(Number);
        expect(held.length).toBeLessThanOrEqual(300);
        // Without gaps or repeats: a stretch that begins with 400 must go on with 401, 402 and so
        // on.
        expect(held).toEqual(held.map((_, index) => Number(held[0]) + index));
        for (const text of chat.texts()) seen.add(text);
      }
      // Counted for each direction by itself, since the second round starts with a new set at the
      // old end.
      expect(seen.size).toBe(TOTAL);
    }
  });

  test("whoever reads the newest keeps them, however many have come while older ones load", async () => {
    const { chat, add } = await longChat();
    // Numbers 700 to 949, more than one would expect to come while a single page loads.
    await add(Array.from({ length: 250 }, (_, n) => TOTAL + n));
    // Making room for older messages may not push out the newest ones, which the person is
    // reading.
    await Promise.all([chat.reload(), chat.loadOlder()]);
    expect(chat.get().hasNewer).toBe(false);
    expect(chat.texts().at(-1)).toBe(String(TOTAL + 249));
  });

  test("a jump reaches any message, and sending leads back to the end", async () => {
    const { chat } = await longChat();
    // No message has this id. The jump answers false instead of moving somewhere near.
    expect(await chat.jumpTo("123")).toBe(false);
    expect(await chat.jumpTo(timeOf(150))).toBe(true);
    expect(chat.texts()).toContain("150");
    // The stretch now lies in the middle, with more messages on both sides.
    expect(chat.get()).toMatchObject({ hasOlder: true, hasNewer: true });

    // The new message doesn't follow on from the held stretch, so the chat has to load the end
    // again. That runs in the background after the send, hence the waiting.
    await chat.send("Found it");
    await eventually(() => chat.texts().slice(-2)).toEqual(["699", "Found it"]);
  });

  test("my message stays in view when a batch of older ones comes late", async () => {
    const { chat, add } = await longChat();
    await chat.send("Mine");
    // Numbers 700 to 819, which arrive after "Mine" but were written long before it.
    await add(Array.from({ length: 120 }, (_, n) => TOTAL + n));
    await chat.reload();
    // Sorted by when they were written, not by when they came, so the late batch goes above
    // "Mine".
    expect(chat.texts().slice(-2)).toEqual(["819", "Mine"]);
  });
});

/*
 * Plays through what becomes of sent words when the app is killed, or hidden behind a decoy,
 * before their message is known to be stored. Each test brings a phone into such a state, opens
 * the chat again, on a restarted phone where a kill is meant, and reads the field after
 * `restoreDraft`. Words that no message has must return there in order and once; words that a
 * message has must not.
 */
import { chatOf, eventually } from "@testing/phones/chatting";
import { openFriends, openServer } from "@testing/phones/messenger";
import { type ChatPhone, loadChats, openChatWith } from "@testing/phones/openChats";
import { expect, test, vi } from "vitest";

const load = async () => ({
  ...(await loadChats()),
  ...(await import("./composer")),
  ...(await import("./composition")),
  ...(await import("@/core/chats/sentTexts")),
  ...(await import("@/messaging/send/text")),
  ...(await import("@/core/appLock")),
  ...(await import("@/core/time/clock")),
});

async function openComposers() {
  const { ada, ben } = await openFriends(await openServer(), { load });
  const chatId = chatOf(ada, ben);
  // Taken before `holdUp` puts its spy in place, so the real storing can still be called from
  // inside the mock.
  const { addMessage } = ada.dbService;
  return {
    ada,
    ben,
    chatId,
    // After a restart the new phone has to be passed in, as the default is still the one from
    // before.
    async openComposer(phone: ChatPhone & Awaited<ReturnType<typeof load>> = ada) {
      const session = await openChatWith(phone, ben);
      return phone.createComposer({ ...session, chatId, me: ada.userNumber });
    },
    /** No text gets any further than this, and the next ones wait behind it. */
    async holdUp({ isStored }: { isStored: boolean }, submit: () => unknown) {
      const storing = vi.spyOn(ada.dbService, "addMessage");
      storing.mockImplementation(async (...message) => {
        if (isStored) await addMessage(...message);
        // This promise never settles. With `isStored` the row is in the database, yet the sender
        // never hears of it, which is the moment of a kill right after storing.
        return new Promise(() => {});
      });
      // Not awaited, since the submission hangs on the promise above and would hang the test as
      // well.
      submit();
      await eventually(() => storing).toHaveBeenCalledOnce();
      const rows = () => ada.dbService.getMessagebyChatId(chatId);
      // The call is counted before the real storing has finished, so the row needs a wait of its
      // own.
      await eventually(rows).toHaveLength(isStored ? 1 : 0);
    },
  };
}

test.each([
  ["before it was stored comes back", false, "Six, at the bay"],
  ["right after doesn't come back beside its message", true, ""],
])("a text whose app was killed %s", async (_, isStored, shown) => {
  const { ada, chatId, openComposer, holdUp } = await openComposers();
  const composer = await openComposer();
  composer.write(ada.compositionOf(["Six, at the bay"]));
  composer.saveDraft();
  await holdUp({ isStored }, composer.submit);
  expect(composer.get().value).toBe("");

  // Opened once more meanwhile, the chat has nothing to bring back.
  const reopened = await openComposer();
  reopened.restoreDraft();
  await ada.device.settings.flush();
  expect(reopened.get().value).toBe("");

  const restarted = await ada.restart();
  const next = await openComposer(restarted);
  next.restoreDraft();
  const kept = restarted.prefs.sentTexts.of(chatId, ada.userNumber);
  // Waiting for this first matters where "" is expected: a fresh field is empty anyway, and the
  // check below would pass before the kept text had been dealt with.
  await eventually(kept.isStored).toBe(false);
  expect(next.get().value).toBe(shown);
});

test("of several texts, and words under a photo, a kill brings back what no message has", async () => {
  const { ada, chatId, openComposer, holdUp } = await openComposers();
  const composer = await openComposer();
  await holdUp({ isStored: true }, () => {
    // The three are submitted without a pause. Only "Six" reaches the database; the other two wait
    // behind it and have no message at the time of the kill.
    for (const text of ["Six", "At the bay", "Bring a towel"]) {
      composer.write(ada.compositionOf([text]));
      void composer.submit();
    }
  });
  // Words kept without any message to follow, as those of a photo that never went. They return
  // behind the waiting texts and in front of "And some", which was still in the field.
  ada.createSentText(chatId, ada.userNumber).keep(ada.compositionOf(["Last year"]));
  composer.write(ada.compositionOf(["And some"]));
  composer.saveDraft();
  await ada.device.settings.flush();

  const next = await openComposer(await ada.restart());
  next.restoreDraft();
  await eventually(() => next.get().value).toBe("At the bay\nBring a towel\nLast year\nAnd some");
});

test("a kill between a message and the note of it brings back only what was said before, and not again", async () => {
  const { ada, ben, chatId, openComposer } = await openComposers();
  const say = (text: string) => ada.sendText({ to: ben.userNumber, text });
  // As after an answer from a friend whose clock is ahead.
  ada.keepStampsAfter(Date.now() + 20_000);
  await say("Yes");
  for (const text of ["Yes", "Six"]) {
    // Neither kept text is told of a message. "Six" gets one afterwards and counts as sent; the
    // only "Yes" in the chat is older than the kept one, so that one must come back. With stamps
    // 20 seconds ahead, comparing against the plain clock would make the older "Yes" look later.
    ada.createSentText(chatId, ada.userNumber).keep(ada.compositionOf([text]));
  }
  await say("Six");
  await ada.device.settings.flush();

  const next = await openComposer(await ada.restart());
  next.restoreDraft();
  await eventually(() => next.get().value).toBe("Yes");
});

test("what is stored behind a decoy, be it a text or a photo, doesn't come back beside its message", async () => {
  const { ada, ben, chatId, openComposer } = await openComposers();
  const composer = await openComposer();
  composer.write(ada.compositionOf(["Six, at the bay"]));
  const session = await openChatWith(ada, ben);
  const caption = ada.createSentText(chatId, ada.userNumber);
  caption.keep(ada.compositionOf(["Last year"]));
  const image = [{ file: new Blob(["pixels"]), width: 1, height: 1, text: "Last year" }];
  const choices = { allowDownload: true, viewOnce: false, bubbleDuration: 0 };
  const photo = {
    image,
    ...choices,
    compressionQuality: "COMPRESSED",
    metaCompression: null,
  } as const;
  // Both are started but not awaited, so that concealing begins while they are under way.
  const sending = [composer.submit(), ada.sendPreviewedPhotos(session, photo, caption.noteMessage)];
  ada.setConcealing(true);
  caption.leave();
  await Promise.all(sending);
  ada.setConcealing(false);
  // Without this check, an empty field at the end could also mean that the words were lost.
  expect(await ada.dbService.getMessagebyChatId(chatId)).toHaveLength(2);

  const next = await openComposer();
  next.restoreDraft();
  await eventually(ada.prefs.sentTexts.of(chatId, ada.userNumber).isStored).toBe(false);
  expect(next.get().value).toBe("");
});

test("words under a photo that the release before has left come back once", async () => {
  const { ada, chatId, openComposer } = await openComposers();
  ada.prefs.caption.of(chatId, ada.userNumber).set({ value: "The bay" });
  // The second round shows that restoring doesn't add the words again, which would read "The bay"
  // on two lines.
  for (const _ of ["opened", "opened again"]) {
    const composer = await openComposer();
    composer.restoreDraft();
    await eventually(() => composer.get().value).toBe("The bay");
  }
  expect(ada.prefs.caption.of(chatId, ada.userNumber).isStored()).toBe(false);
});

/*
 * Checks how the phone's own record follows the account on the server. The phone asks with
 * getUserDetail at a connection, at news from another device or after a lost answer, and takes
 * over the reply except for what has changed here since it asked. The tests bring about the
 * awkward orders with spies that step in for one call, with held answers and by writing to the
 * server's store directly. They then look at corvelService, the stored settings and the number of
 * questions.
 */
import { holdAnswer } from "@testing/phones/answers";
import { allTold, caughtUp, eventually, waitingOn } from "@testing/phones/chatting";
import { befriend, openServer } from "@testing/phones/messenger";
import { load, openGuardedWith } from "@testing/phones/security";
import { expect, onTestFinished, test, vi } from "vitest";
import { createHash } from "@/wire/digest";
import { ECALLSTATES } from "@/wire/enums";
import { isOn } from "@/wire/json";
import { eachOf, FOLLOWED, SENT } from "@/wire/settingViews";

const loadMore = async () => ({
  ...(await load()),
  ...(await import("./serverCopy")),
  ...(await import("@/core/corvel")),
  ...(await import("@/core/media/mediaPaths")),
  ...(await import("../retention/purge")),
  ...(await import("../security/protections")),
  ...(await import("@/api/errors")),
});

test("a connection brings what changed elsewhere, but nothing over what is changed here meanwhile", async () => {
  const server = await openServer();
  const ada = await openGuardedWith(server, loadMore);
  const { apiService, corvelService, userNumber } = ada;
  const age = () => ada.prefService.getSetting(`PURGE_MESSAGE_ID_${userNumber}`);
  // The end of the first friend list is noted in the record too.
  await eventually(() => corvelService.get().syncFriends).toBe(true);
  await ada.goOffline();
  const elsewhere = { userName: "Countess", hideNameInPush: false };
  // Written straight into the server's store while Ada is offline, so her phone can learn of it
  // only by asking once it is connected again.
  server.store.accounts.update(userNumber, { ...elsewhere, isPurge: true, purge: "2592000" });
  await ada.goOnline();
  await eventually(corvelService.get).toMatchObject(elsewhere);
  await eventually(age).toBe("2592000");
  ada.choosePurgeAge(userNumber, "");

  // Purging is as it was when the server was asked, and has been on in between.
  const { getUserDetail } = apiService;
  // The reply is fetched first and handed over after the changes, which makes it older than they
  // are. The age goes from "" to "2592000" and back meanwhile, so comparing its value before and
  // after would show no change; it has to count as changed all the same.
  vi.spyOn(apiService, "getUserDetail").mockImplementationOnce(async () => {
    const reply = await getUserDetail();
    for (const purge of ["2592000", ""]) ada.choosePurgeAge(userNumber, purge);
    await apiService.updateUser({ hideDS: false, isPurge: false });
    await corvelService.set({ hideDS: false });
    return reply;
  });
  await ada.followServer();
  expect(corvelService.get()).toMatchObject({ ...elsewhere, hideDS: false });
  expect(age()).toBe("");

  // Every connection that breaks off makes the phone ask again.
  const onChange = vi.fn();
  onTestFinished(ada.ownRecord.subscribe(onChange));
  await ada.followServer();
  // The reply now holds what the phone already has. Those who subscribe to the record mustn't be
  // called for it, or each reconnection would set them to work for nothing.
  expect(onChange).not.toHaveBeenCalled();
});

test("a picture that another device has removed leaves no copy here", async () => {
  const ada = await openGuardedWith(await openServer(), loadMore);
  const imageUrl = "https://example.org/face.jpeg";
  const copies = [ada.pathFinder("face.jpeg"), ada.getLocalFilePath(imageUrl)];
  for (const copy of copies) await ada.device.files.write(copy, new Blob(["face"]));
  // Set on the phone alone. The server knows of no picture, which looks to this phone just as if
  // another device had removed it. The two paths above belong to thumbLocalUrl and imageUrl, and
  // both files have to go.
  await ada.corvelService.set({ imageUrl, thumbLocalUrl: "face.jpeg" });
  await ada.followServer();
  expect(ada.corvelService.get()).toMatchObject({ imageUrl: "", thumbLocalUrl: "" });
  for (const copy of copies) expect(await ada.device.files.exists(copy)).toBe(false);
});

test("another device hears at once of a changed setting, and of nothing else", async () => {
  const server = await openServer();
  const ada = await openGuardedWith(server, loadMore);
  const tablet = await ada.openSecondDevice();
  await tablet.followServer();
  const asked = vi.spyOn(tablet.apiService, "getUserDetail");
  await ada.apiService.updateUser({ appVersion: "7", askPassKey: false });
  await ada.apiService.updateUser({
    askPassKey: true,
    messageNotificationAlertType: "sound_only",
  });
  // What is sent as askPassKey is kept on the phone as isPassCodeEnabled.
  const changes = { isPassCodeEnabled: true, messageNotificationAlertType: "sound_only" };
  await eventually(tablet.corvelService.get).toMatchObject(changes);
  expect(asked).toHaveBeenCalledTimes(1);

  await ada.apiService.setLoginID("ada.lovelace");
  await eventually(tablet.corvelService.get).toMatchObject({ userLoginID: "ada.lovelace" });
  await ada.apiService.setRecoveryPhrase({ phrase: "a b", PhraseHint: "" });
  await eventually(tablet.corvelService.get).toMatchObject({ isRecoveryPPAdded: true });
  // A phrase is there already, so isRecoveryPPAdded stays true and the tablet has no reason to
  // ask; the count at the end relies on this.
  await ada.apiService.setRecoveryPhrase({ phrase: "a b c", PhraseHint: "" });
  for (const email of ["ada@example.org", "ada@example.net"]) {
    await ada.apiService.sendCodeToEmailV2({ email });
    const code = await createHash(await server.lastMailedCode());
    await ada.apiService.verifyEmailCodeV2({ email, code });
    const secondStep = { email, isEnabledTwoFactor: true, is2FAVerified: true };
    await eventually(tablet.corvelService.get).toMatchObject(secondStep);
  }
  await ada.apiService.disableTwoFactor(ada.userNumber);
  await eventually(tablet.corvelService.get).toMatchObject({ isEnabledTwoFactor: false });
  // One question each for the settings, the login ID, the first phrase, the two addresses and the
  // end of the second step: 1 + 1 + 1 + 2 + 1 = 6. The app's version and the second phrase add
  // none.
  expect(asked).toHaveBeenCalledTimes(6);
});

test("another device that hears of a change asks again if the answer is lost", async () => {
  const ada = await openGuardedWith(await openServer(), loadMore);
  const tablet = await ada.openSecondDevice();
  await tablet.followServer();
  // Only the first question fails. Nothing else changes afterwards that could prompt the tablet,
  // so the setting arrives only if the tablet asks again by itself.
  vi.spyOn(tablet.apiService, "getUserDetail").mockRejectedValueOnce(
    new tablet.ApiError("timeout", "The answer was lost"),
  );
  await ada.apiService.updateUser({ askPassKey: true });
  await eventually(tablet.corvelService.get).toMatchObject({ isPassCodeEnabled: true });
});

test("every setting that a phone sends reaches the account's other devices, and outlasts a restart there", async () => {
  const ada = await openGuardedWith(await openServer(), loadMore);
  const tablet = await ada.openSecondDevice();
  // Gives each setting a value other than its initial one, according to its kind; a setting that
  // got lost on the way would otherwise look as if it had arrived.
  const chosen = eachOf(SENT, {
    flag: (initial) => !initial,
    text: () => "another",
    count: (initial) => initial + 1,
    permission: () => ECALLSTATES.DISABLED,
  });
  // Pairs the name on the phone with the name under which a setting is sent, by the server's field
  // in `from` that both share. What the phone follows but doesn't send has no partner and is left
  // out.
  const shared = Object.entries(FOLLOWED).flatMap(([onPhone, { from }]) => {
    const sent = Object.entries(SENT).find(([, setting]) => setting.from === from);
    return sent ? [{ onPhone, sentAs: sent[0], value: Reflect.get(chosen, sent[0]) }] : [];
  });
  await ada.apiService.updateUser(Object.fromEntries(shared.map((it) => [it.sentAs, it.value])));
  await tablet.followServer();
  // Read from the database and not from corvelService, since after a restart the record has to
  // come from there.
  const stored = await tablet.dbService.getUserByYarvoNumber(ada.userNumber);
  const kept = shared.map(({ onPhone, value }) => {
    const there = Reflect.get(stored ?? {}, onPhone);
    return [onPhone, typeof value === "boolean" ? isOn(there) : there];
  });
  expect(kept).toEqual(shared.map(({ onPhone, value }) => [onPhone, value]));
});

test("a change whose answer is lost is taken over once the server is asked what it has", async () => {
  const ada = await openGuardedWith(await openServer(), async () => ({
    ...(await loadMore()),
    ...(await import("@/settings/page/changeSetting")),
    ...(await import("@/settings/tab/actions")),
  }));
  const { apiService, corvelService } = ada;
  // Where the line only broke, the server is told once more, and nobody hears of it.
  const broken = holdAnswer(ada, "PUT users");
  const changing = ada.changeSetting({
    send: () => apiService.updateUser({ hideDS: false }),
    apply: () => corvelService.set({ hideDS: false }),
  });
  await broken.isGiven;
  broken.lose();
  expect(await changing).toBe(true);

  const loseAnswer = () => {
    throw new ada.ApiError("timeout", "The answer was lost");
  };
  // The server has taken the change when the error is thrown, but the phone can't know that. As
  // `apply` does nothing here, the new age can reach the phone only through the question that
  // follows the failure.
  const isSaved = await ada.changeSetting({
    send: () => apiService.updateUser({ isPurge: true, purge: "2592000" }).then(loseAnswer),
    apply: () => undefined,
  });
  expect(isSaved).toBe(false);
  await eventually(() => ada.prefService.getSetting(`PURGE_MESSAGE_ID_${ada.userNumber}`)).toBe(
    "2592000",
  );

  const { udpateDnd } = apiService;
  vi.spyOn(apiService, "udpateDnd").mockImplementationOnce((shows) =>
    udpateDnd(shows).then(loseAnswer),
  );
  // So is the next one.
  vi.spyOn(apiService, "getUserDetail").mockImplementationOnce(async () => loseAnswer());
  await ada.setDoNotDisturb(true);
  await eventually(corvelService.get).toMatchObject({ enableMessageNotification: false });
});

test("one question serves all who are in doubt, unless it left before their change", async () => {
  const server = await openServer();
  const ada = await openGuardedWith(server, loadMore);
  const { apiService } = ada;
  const { getUserDetail } = apiService;
  // The store changes after the reply was fetched, so this reply still carries the old name. The
  // call made at that moment must not be content with it and needs a question of its own.
  const asked = vi.spyOn(apiService, "getUserDetail").mockImplementationOnce(async () => {
    const reply = await getUserDetail();
    server.store.accounts.update(ada.userNumber, { userName: "Countess" });
    ada.followOnceReachable();
    return reply;
  });
  for (let count = 0; count < 5; count++) ada.followOnceReachable();
  await eventually(ada.corvelService.get).toMatchObject({ userName: "Countess" });
  // The five calls in a row share the first question, and the one made while it was under way gets
  // the second.
  expect(asked).toHaveBeenCalledTimes(2);
});

test("the line isn't blamed for a change that is refused, or that finds the phone full", async () => {
  const ada = await openGuardedWith(await openServer(), async () => ({
    ...(await loadMore()),
    ...(await import("@/settings/page/changeSetting")),
    ...(await import("@/settings/tab/actions")),
  }));
  vi.spyOn(ada.apiService, "udpateDnd").mockRejectedValueOnce(new ada.RefusalError("No"));
  expect(await ada.setDoNotDisturb(true)).toBe(false);
  await eventually(ada.alerts).toEqual(["That didn’t work. Try again."]);

  // Sending succeeds here and saving on the phone fails, so the message has to speak of space and
  // not of the line.
  const apply = () => Promise.reject(new DOMException("Full", "QuotaExceededError"));
  expect(await ada.changeSetting({ send: async () => {}, apply })).toBe(false);
  await eventually(() => ada.alerts().at(-1)).toContain("Free some space");
});

test("a start's answer serves the connection that began before it, and no later one", async () => {
  const ada = await openGuardedWith(await openServer(), loadMore);
  const asked = vi.spyOn(ada.apiService, "getUserDetail");
  const openedAt = Date.now();
  // Noted after openedAt was taken, so the start's question is younger than that connection and
  // already covers it.
  ada.noteStartsQuestion(Promise.resolve());
  await ada.followConnection(openedAt);
  expect(asked).not.toHaveBeenCalled();
  // The added millisecond makes this connection later than the noted question even if both fall
  // within the same tick of the clock.
  await ada.followConnection(Date.now() + 1);
  expect(asked).toHaveBeenCalledTimes(1);

  // A start's question that failed has brought nothing, so even the connection that began before
  // it must ask for itself.
  ada.noteStartsQuestion(Promise.reject(new Error("No answer")));
  await ada.followConnection(openedAt);
  expect(asked).toHaveBeenCalledTimes(2);
});

test("a name that is being saved, and a switch that goes there and back, outlast an older reply", async () => {
  const ada = await openGuardedWith(await openServer(), async () => ({
    ...(await loadMore()),
    ...(await import("@/settings/profile/saveName")),
  }));
  const { apiService, corvelService } = ada;
  await corvelService.set({ hideDS: true });
  const { data: old } = await apiService.getUserDetail();
  const { updateUser } = apiService;
  let adopt: ReturnType<typeof ada.holdAgainstReply> | undefined;
  // The hold begins while the name is on its way to the server, and the function it gives takes
  // over a reply later. That stands for a question asked in the middle of saving.
  vi.spyOn(apiService, "updateUser").mockImplementationOnce((change) => {
    adopt = ada.holdAgainstReply();
    return updateUser(change);
  });
  await ada.saveName("Countess");
  // The switch ends at true, where it began, while the reply below says false. Only a record of
  // the changes, and not a comparison of the values, can tell that the reply is older.
  for (const hideDS of [false, true]) await corvelService.set({ hideDS });
  await adopt?.({ ...old, hideDS: false });
  expect(corvelService.get()).toMatchObject({ userName: "Countess", hideDS: true });
});

test("a protection that reaches the server while it is being asked stays on", async () => {
  const ada = await openGuardedWith(await openServer(), loadMore);
  const { data: old } = await ada.apiService.getUserDetail();
  await ada.goOffline();
  await ada.setProtection("isReversePinEnabled", true);
  // The hold begins before the protection is sent, and `old` was fetched before it was switched
  // on. Adopting `old` at the end therefore acts out a reply that was overtaken, and it mustn't
  // switch the protection off.
  const adopt = ada.holdAgainstReply();
  await ada.goOnline();
  await ada.sendUnsentProtections();
  expect((await ada.apiService.getUserDetail()).data.isReversePinEnabled).toBe(true);
  await adopt(old);
  expect(ada.corvelService.get().isReversePinEnabled).toBe(true);
});

const loadSettings = async () => ({
  ...(await loadMore()),
  ...(await import("@/account/changePin/decoyPin")),
  ...(await import("@/account/loginId/saveLoginId")),
  ...(await import("@/settings/tab/actions")),
});
type Setter = Awaited<ReturnType<typeof loadSettings>>;

// Each row holds a title, the request whose answer is held, the change, and the field of the
// record in which it shows. `isLater` gives the tablet another value than Ada's phone, so that it
// can be seen whose change has won.
test.each<[string, string, (on: Setter, isLater: boolean) => Promise<unknown>, string]>([
  [
    "do not disturb",
    "POST users/mutestatus",
    (on, isLater) => on.setDoNotDisturb(!isLater),
    "enableMessageNotification",
  ],
  [
    "the login ID",
    "POST users/createid",
    (on, isLater) => on.saveLoginId(isLater ? "ada.later" : "ada.first"),
    "userLoginID",
  ],
  [
    "the decoy PIN",
    "POST users/enticekey",
    (on, isLater) => on.saveDecoyPin(isLater ? "2222" : "1111"),
    "decoyPin",
  ],
])("two devices that change %s at once soon agree with the server", async (...row) => {
  const [, question, change, name] = row;
  const ada = await openGuardedWith(await openServer(), loadSettings);
  const tablet = await ada.openSecondDevice();
  await tablet.followServer();
  await tablet.corvelService.set({ pin: ada.corvelService.get().pin });
  const known = ({ corvelService }: typeof ada) => Reflect.get(corvelService.get(), name);
  const before = known(tablet);
  const answer = holdAnswer(ada, question);
  const changing = change(ada, false);
  await answer.isGiven;
  // The tablet must have heard of Ada's change before it makes its own; otherwise the tablet's
  // wouldn't surely be the later one.
  await eventually(() => known(tablet)).not.toBe(before);
  const asked = vi.spyOn(ada.apiService, "getUserDetail");
  await change(tablet, true);
  // Ada's phone has turned to the server because of the tablet's change before her own, older
  // answer is let through. That answer comes last and mustn't put her first value back over the
  // tablet's.
  await eventually(() => asked.mock.settledResults.length).toBeGreaterThan(0);
  answer.letThrough();
  await changing;
  await eventually(() => known(ada)).toBe(known(tablet));
});

test("friends hear of what they keep too, though its answer was lost or the account was left", async () => {
  const server = await openServer();
  const ada = await openGuardedWith(server, async () => ({
    ...(await loadMore()),
    ...(await import("./announce")),
    ...(await import("@/api/errors")),
    ...(await import("@/settings/page/changeSetting")),
    ...(await import("@/settings/profile/saveName")),
  }));
  const ben = await openGuardedWith(server, load, "Ben");
  await befriend(ada, ben);
  await allTold(ada);
  await caughtUp(server, ben);
  // Else he might look up what he wasn't told.
  await ben.goOffline();
  const newsForBen = () => waitingOn(server, ben);

  const question = holdAnswer(ada, "GET users");
  const isSaved = await ada.changeSetting({
    // The server has the change, but the phone is told of a failure. Ada's phone can learn that it
    // was kept only from its next question, whose answer is held back above.
    async send() {
      await ada.apiService.updateUser({ hideQuon: true });
      throw new ada.ApiError("timeout", "The answer was lost");
    },
    apply: () => ada.corvelService.set({ hideQuon: true }),
    toldAs: "updateHideMyQuon",
  });
  expect(isSaved).toBe(false);

  // Friends hear of the first change amid the second, which they are owed all the same.
  const { currentUser } = ada.globalState;
  const late = holdAnswer(ada, "PUT users");
  const saving = ada.saveName("Countess");
  await late.isGiven;
  question.letThrough();
  await eventually(newsForBen).toHaveLength(1);
  await allTold(ada);
  // Puts another account in force while the name's answer is still out, so the save ends after its
  // account was left. The news for Ben must not go out then, but stay owed: the count remains 1.
  ada.globalState.currentUser = "200000000";
  late.letThrough();
  await saving;
  ada.globalState.currentUser = currentUser;
  expect(newsForBen()).toHaveLength(1);
  // Back in her own account, what is still owed is sent, and the count rises to 2. Ben then knows
  // of both changes, although neither had an ordinary answer.
  await ada.tellFriendsWhatIsOwed();
  await eventually(newsForBen).toHaveLength(2);
  await ben.goOnline();
  const known = () => ben.dbService.getFriendByNumber(ada.userNumber);
  await eventually(known).toMatchObject({ hideQuon: true, userAlias: "Countess" });
});

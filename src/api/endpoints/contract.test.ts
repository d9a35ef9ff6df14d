/*
 * Drives the API of simulated phones against one running test server, from allocating a number to
 * cloud backup. The server starts once and its store lives through all tests, so each test opens
 * or registers phones of its own. Within a test the steps build on each other: later expectations
 * read back what earlier calls wrote, so their order matters. `ok` awaits operations that resolve
 * with a reply and hands over its data, while expected refusals are matched on the reply itself or
 * as rejections. Some tests also seed or query the server object directly for what no phone call
 * provides.
 */
import { startTestServer, type TestServer } from "@testing/network/server";
import { ok, openPhone, registerPhone, signInRequest } from "@testing/phones/accounts";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createHash, passwordDigest } from "@/wire/digest";
import { refusalText } from "../refusalText";

// Every family once against the real server. An operation rejects when its request is refused or its
// answer has another shape, so a bare `await` already proves that the two halves agree.

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());

/**
 * Meant for `toMatchObject`, so a refusal may carry more fields than its status code.
 */
const refusedWith = (statusCode: string) => ({ status: "error", data: { statusCode } });
/**
 * Reads the newest mail of the whole server, so call it after the request that sends the code and
 * before another mail goes out. The signed-in checks take the code's digest;
 * `validateRecoveryCode` gets the plain code instead.
 */
const mailedCodeDigest = async () => createHash(await server.lastMailedCode());
/**
 * Takes what follows the last slash: "host/share/abc" gives "abc". Without a slash, `lastIndexOf`
 * gives -1 and the slice starts at 0, so the whole text comes back.
 */
const keyOf = (link: string) => link.slice(link.lastIndexOf("/") + 1);

test("before sign-in", async () => {
  // This phone has no account, so every call here must work without anybody signed in.
  const { apiService: api, globalState } = await openPhone(server);
  await api.checkHeartBeat();
  await ok(api.getNewMaintenanceStatus());
  await ok(api.requestDeviceToken());
  await api.screenActivity("signUp");
  expect(await ok(api.getSettings())).not.toEqual([]);
  expect(await ok(api.getMarketingNumDetail())).toContainEqual(
    expect.objectContaining({ name: "YarvoTeams" }),
  );
  await api.getSecurityQuestions();
  // The questions are read from the global state and not from the call's result. Polling allows
  // for their arriving after the call has resolved; at least three must turn up.
  await expect.poll(() => globalState.securityQuestions.length).toBeGreaterThan(2);

  const { userNumber } = await ok(api.allocateNumber());
  await api.releaseNumber(userNumber);
  // Nobody registered the number before it was released, so the lookup is refused. `checkNumV2`
  // uses `reply`, hence an error reply and no rejection.
  expect(await api.checkNumV2({ userNumber })).toMatchObject({ status: "error" });
});

test("the own account and its PINs", async () => {
  const ada = await registerPhone(server, { pin: "2580" });
  const { apiService: api, userNumber } = ada;
  const { publicKey } = await ada.device.ciphers.createKeyPair();
  const wholeRecord: object = ada.corvelService.get();
  // The whole stored record goes up first and the two-field update after it, so that the later
  // values are those read back at the end.
  await api.updateUser(wholeRecord);
  await api.updateUser({ allowGroupsInvite: "FRIENDS", enableCallNotifications: false });
  await api.onKeyChange(publicKey);
  await api.hideNameInNotification(false);
  await api.updateMarketingMode(true);
  await api.clearMissedCount();
  await ok(api.udpateDnd(false));

  // The digest depends on the account's number as well as on the PIN, so it can't be reused for
  // another account.
  const password = await passwordDigest(userNumber, "135790");
  await api.changepin({ pin: await ada.createPinPair("135790"), password, pinStatus: "SIX" });
  // Brings the phone's own record in step with the server, which has just been given the digest of
  // the new PIN.
  await ada.corvelService.set({ password });
  await api.reversePinToggle({ Reversepin: true });
  // "097531" is "135790" read backwards. With the reverse PIN switched on both are accepted, and
  // `rpin` tells which one was entered: true for the reversed digits, false for the usual ones.
  const [PIN, reversed] = [await createHash("135790"), await createHash("097531")];
  // The PIN from registration must stop working once `changepin` has replaced it.
  expect(await api.verifyPin({ pin: await createHash("2580") })).toMatchObject({ status: "error" });
  expect(await ok(api.verifyPin({ pin: reversed }))).toMatchObject({ rpin: true });
  await ok(api.reportEnteredPin({ usernumber: userNumber, PIN }));
  expect(await ok(api.verifyPin({ pin: PIN }))).toMatchObject({ rpin: false });
  await ok(api.updateDecoyPin(PIN, await createHash("111222")));
  await api.decoyModeEnabled(false);

  // Some settings come back under other names than they were sent: `allowGroupsInvite` as
  // `allowGroupsInvitation`, `enableCallNotifications` as `enableCallNotification`. A renamed
  // field on either side shows up here.
  expect((await api.getUserDetail()).data).toMatchObject({
    publicKey,
    allowGroupsInvitation: "FRIENDS",
    enableCallNotification: false,
    enableMessageNotification: false,
    hideNameInPush: false,
    enableMkt: true,
    pinStatus: "SIX",
    changedPinBy: "yarvo",
    isReversePinEnabled: true,
  });
  // Switching needs only the password digest, no PIN. The device already holds the account, so the
  // outcome is "success" and not "device_change", even with `IsConfirm` false.
  const remembered = { ...ada.signInDeviceFields(), userNumber, password, IsConfirm: false };
  expect(await ok(api.switchLoginUser(remembered))).toMatchObject({ loginStatus: "success" });
});

test("friends and blocks", async () => {
  const [ada, ben] = [
    await registerPhone(server),
    await registerPhone(server, { userName: "Ben" }),
  ];
  const api = ada.apiService;
  const friend = { friendNumber: ben.userNumber };
  await ok(api.addFriend({ ...friend, friendName: "B" }));
  await api.updateFriend({ Number: ben.userNumber, Name: "Benny" });
  await api.updateSSPolicy({ ScreenshotPolicy: 3, FriendIds: ben.userNumber });
  await api.updateBlockUponSS({ BlockUponScreenshot: true, FriendIds: ben.userNumber });
  // An expected array must match in length too, so Ada is the only one who has added Ben.
  expect(await ok(ben.apiService.getFriendsWhoAddedMe())).toMatchObject([
    { userNumber: ada.userNumber },
  ]);

  await api.blockFriend(friend);
  // The alias is the name from `updateFriend`, which shows that the rename replaced "B" and that
  // blocking keeps it.
  const blocked = [{ userNumber: ben.userNumber, userAlias: "Benny" }];
  expect(await ok(api.getBlockedUser({ pagenumber: 1, pagesize: 100 }))).toEqual(blocked);
  expect(await ok(ben.apiService.getUserReferral(ada.userNumber))).toMatchObject({
    isBlockedByFriend: true,
  });
  await api.unblockFriend(friend);
  expect(await ok(api.getBlockedFriends())).toEqual([]);

  await api.removeFriend(friend);
  // The only friend is gone already, so this also proves that clearing an empty list is accepted.
  await api.removeAllFriends();
  expect(await ok(api.getAllFriends())).toEqual([]);
  await ben.apiService.deactivate();
  // A deactivated account is told apart from a number that never existed: here the code is
  // "friend_deleted".
  expect(await api.getUserReferral(ben.userNumber)).toMatchObject(refusedWith("friend_deleted"));
  const unknown = await api.addFriend({ friendNumber: "999999998", friendName: "Nobody" });
  // The pattern wants two words with a space between them, which a bare code such as
  // "friend_not_exists" lacks. Had the request succeeded, the left side would be `false` and
  // `toMatch` would fail.
  expect(unknown.status === "error" && refusalText(unknown.data)).toMatch(/\w \w/);
});

test("conversations and call records", async () => {
  const [ada, ben] = [await registerPhone(server), await registerPhone(server)];
  const api = ada.apiService;
  // Chat and call are put straight into the store. The spam mark is set for Ada so that
  // `updateSpam` has something to clear, and the push ids let `getPushInfo` find both.
  const chatId = server.store.conversations.open(ben.userNumber, ada.userNumber);
  server.store.conversations.updateMember(chatId, ada.userNumber, { isSpam: true });
  server.store.conversations.setPushId(chatId, "CHAT_1");
  const callId = server.store.calls.add({
    pushId: "CALL_1",
    caller: ada.userNumber,
    callerName: "Ada",
    receiver: ben.userNumber,
    receiverName: "Ben",
    isAudioCall: true,
    status: "completed",
  });

  await api.setFriend({ chatId });
  await api.updateSpam(chatId);
  await api.updateisDeletedInConversations(chatId);
  await api.deleteSingleMessage("1700000000000");
  expect((await api.getSignleConversations(chatId)).data).toMatchObject([
    { chatId, isFriends: { [ada.userNumber]: true }, isSpam: { [ada.userNumber]: false } },
  ]);
  expect(await api.getPushInfo("CHAT_1")).toMatchObject({ chatId });
  expect(await api.getPushInfo("CALL_1")).toMatchObject({ caller: ada.userNumber });
  // An unknown id is answered with an empty object, not refused. That passes the shape check
  // because each field of a push target may be absent.
  expect(await api.getPushInfo("CHAT_unknown")).toEqual({});

  await api.updateFriendName(ben.userNumber, "Benny");
  // Joined unescaped, the two steps up would turn "messages/deleteSingleMessage/…" into
  // "deleteAllMyCallRecord". The call must reject, and the next line proves that the call record
  // is still there.
  await expect(api.deleteSingleMessage("../../deleteAllMyCallRecord")).rejects.toThrow();
  expect(await ok(api.getCallLogs())).toMatchObject([{ id: callId, receiverName: "Benny" }]);
  await api.deleteSingleCallLog(callId);
  await api.deleteMyCallLogs();
  expect(await ok(api.getCallLogs())).toEqual([]);
  // Renaming and deleting touch only Ada's view, so Ben still has his record of the same call.
  expect(await ok(ben.apiService.getCallLogs())).toHaveLength(1);
});

test("recovery", async () => {
  const ada = await registerPhone(server);
  const { apiService: api, userNumber } = ada;
  // The plus sign in the address has to survive the transport: unencoded in a query string it
  // would be read as a space.
  const [Email, phrase] = ["ada+recovery@example.org", "seven quiet herons"];
  const answers = ["Oak", "Leeds", "Blue"];
  // Question ids count from 1, so "Oak" answers question 1 and "Blue" question 3.
  const chosen = answers.map((answer, index) => ({ QId: index + 1, answer }));
  await ok(api.setSecurityQuestions({ Questions: JSON.stringify(chosen) }));
  // The phrase is stored with a trailing space and later proven without one; the answers go the
  // other way round. Both must count as equal.
  await ok(api.setRecoveryPhrase({ phrase: `${phrase} `, PhraseHint: "birds" }));
  await ok(api.sendRecoveryEmailCode({ Email }));
  await ok(api.verifyRecoveryEmail({ Email, Code: await mailedCodeDigest() }));
  expect(await ok(api.checkNum({ userNumber }))).toEqual({
    isRecoveryEmail: true,
    isRecoveryPhrase: true,
    isRecoveryQuestion: true,
  });

  // A second phone without the account stands for an owner who can't get in on the first one.
  const stranded = await openPhone(server);
  const outside = stranded.apiService;
  const udid = stranded.device.info.uniqueId;
  expect(await ok(outside.checkNumV2({ userNumber }))).toMatchObject({ phraseHint: "birds" });
  const asked = await ok(outside.getResetSecurityQuestions({ userNumber }));
  // Answers are paired by position, which relies on the server returning the questions in the
  // order of their ids.
  const given = asked.map(({ question }, index) => ({ question, answer: `${answers[index]} ` }));
  await ok(
    outside.verifySecurityAnswers({ Questions: JSON.stringify(given), UserNumber: userNumber }),
  );
  await ok(outside.phraseVerification({ userNumber, phrase }));
  await ok(outside.requestRecoveryCode({ userNumber, email: Email }));
  const Code = await server.lastMailedCode();
  // The token is what entitles the next call to set a new password, so the code must be validated
  // first.
  const token = await ok(outside.validateRecoveryCode({ userNumber, Code }));

  const Password = await passwordDigest(userNumber, "a new password");
  await ok(outside.changeForgottenPassword(token, { Password }));
  await ok(outside.verifyPasswordForForgotPin({ userNumber, Password, udid }));
  // The new password's digest serves as proof for the new PIN, so this has to follow the password
  // change.
  await ok(
    outside.resetPinFromLogin({
      PIN: await stranded.createPinPair("246801"),
      pinStatus: "SIX",
      userNumber,
      RecoveryType: "password",
      RecoveryMeta: Password,
      Secret: "",
      DeviceUdid: udid,
      password: null,
    }),
  );
  expect(await ok(outside.validateYarvoNumberV2({ userNumber, Udid: udid }))).toMatchObject({
    pinStatus: "SIX",
    isPsdChange: true,
  });
  // Only acceptance is asked for here. The outcome isn't compared, since "device_change" is a
  // valid answer too while Ada's phone holds the account.
  await ok(outside.loginUser(await signInRequest(stranded, { userNumber, pin: "246801" })));
  const confirmation = { ...stranded.signInDeviceFields(), UserNumber: userNumber, Password };
  await ok(outside.passwordConfirmation(confirmation));
});

test("two-step verification and login IDs", async () => {
  const { apiService: api, userNumber } = await registerPhone(server);
  await ok(api.sendCodeToEmailV2({ email: "Ada@Example.org" }));
  // The address is confirmed in lower case though the code was requested with capitals, so the
  // server has to ignore case.
  await ok(api.verifyEmailCodeV2({ email: "ada@example.org", code: await mailedCodeDigest() }));
  await ok(api.sendCodeToEmailFromLoginV2());
  // The second request sent another mail, so the digest is computed afresh.
  await ok(api.verfiyEmailCodeFromLoginV2({ code: await mailedCodeDigest() }));
  expect((await api.getUserDetail()).data).toMatchObject({ isTwoFactorSource: "email" });
  await api.disableTwoFactor(userNumber);
  expect((await api.getUserDetail()).data).toMatchObject({ isTwoFactor: false });

  // False means that nobody has the ID yet, true that it is taken.
  expect(await ok(api.verifyLoginID("ada.first"))).toBe(false);
  await ok(api.setLoginID("ada.first"));
  await ok(api.editLoginID("ada.first", "ada.second"));
  expect(await ok(api.verifyLoginIDForNewUser("ada.second"))).toBe(true);
  expect(await ok(api.validateLoginID({ loginId: "ada.second" }))).toMatchObject({
    quon: userNumber,
  });
});

test("links", async () => {
  const [ada, ben] = [await registerPhone(server), await registerPhone(server)];
  const api = ben.apiService;
  const shared = keyOf((await ada.apiService.createShareURL()).data);
  expect(await ok(api.getShareURLData(shared))).toEqual({
    userNumber: ada.userNumber,
    userName: ada.userName,
  });
  await api.addLinkAction(shared);

  const withdrawn = keyOf(await ok(ada.apiService.createQRLink()));
  // Resetting makes a new link and withdraws the earlier one, so the first key is refused while
  // the second still opens.
  const shown = keyOf((await ada.apiService.resetQRLink()).data);
  expect(await api.getShareURLData(withdrawn)).toMatchObject({ status: "error" });
  await ok(api.getShareURLData(shown));
  await ok(api.addFriendFromLink({ friendNumber: ada.userNumber }));
  // Once Ben has added Ada the same link is refused, but the refusal still carries her number.
  expect(await api.getShareURLData(shown)).toMatchObject({
    data: { statusCode: "already_friends", userNumber: ada.userNumber },
  });
  expect(await api.getBizLinkInfo("unknown")).toMatchObject({ status: "error" });
});

test("files and stickers", async () => {
  const { apiService: api, device } = await registerPhone(server);
  const { documents } = device.files.folders;
  const picture = { path: `${documents}/me.png`, mime: "image/png" };
  await device.files.write(
    picture.path,
    Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10, 0, 0, 0, 0),
  );
  await device.files.write(`${documents}/debug.txt`, "a line");
  // Fetches the address directly, outside the API service, to see what the storage really serves.
  const statusAt = async (address: string) => (await fetch(address)).status;

  const first = (await api.uploadProfilePicture(picture)).data;
  // Passing the former address replaces that picture: the first is gone (404) and the second is
  // served (200).
  const second = (await api.uploadProfilePicture(picture, first)).data;
  expect([await statusAt(first), await statusAt(second)]).toEqual([404, 200]);
  await api.removeProfilePicture();
  await api.deleteGroupProfileImage((await api.uploadGroupProfilePicture(picture)).data, "group");
  // Nothing has deleted the debug file. The 404 shows that an uploaded log can't be read by a
  // plain fetch of its address.
  expect(await statusAt((await api.uploadDebugFile(`${documents}/debug.txt`)).data)).toBe(404);
  const media = (await api.uploadMedia(`${documents}/debug.txt`, "note")).data;
  await api.deleteS3Files([media]);
  expect(await statusAt(media)).toBe(404);

  expect(await ok(api.getStickers(0, 2))).toHaveLength(2);
  // A start far beyond the last sticker gives an empty list, not a refusal.
  expect(await ok(api.getStickers(1000, 50))).toEqual([]);
  expect(await ok(api.getStickersCategories())).not.toEqual([]);
  expect(await ok(api.getDeletedStickers(0, 50))).toEqual([]);
});

test("devices, backup and reports", async () => {
  const [ada, ben] = [await registerPhone(server), await registerPhone(server)];
  const api = ada.apiService;
  // The unique id is taken out because these requests send it as `deviceUdid`.
  const { udid, ...fields } = ada.deviceFields();
  const devicePublicKey = (await ada.device.ciphers.createKeyPair()).publicKey;
  const phone = {
    ...fields,
    deviceUdid: udid,
    deviceName: "Phone",
    deviceToken: "",
    devicePublicKey,
  };
  await api.addPrimaryDevice({ ...phone, PublicKey: devicePublicKey });
  await api.updateUserDevicesInfo(phone);
  await ok(api.addNewDevice({ ...phone, deviceUdid: "the-linked-tablet" }));
  await api.removeSecondaryDevice({ Key: "the-linked-tablet" });

  const writer = { DeviceName: "Phone", DeviceUdid: udid };
  const choices = { IncludeMedia: true, Network: "WIFI_CELLULAR", Schedule: 2 } as const;
  // Before anything is saved the answer is null, which counts as success.
  expect(await ok(api.ybGetSettings())).toBeNull();
  expect(await ok(api.ybGetBucketSession())).toMatchObject({ directoryName: ada.userNumber });
  await ok(
    api.ybAddRecovery({ ...writer, ...choices, CloudPassword: "b25l", RecoveryPhrase: "dHdv" }),
  );
  // Only the cloud password is sent, and the recovery phrase must outlast the update: the later
  // read expects the new password beside the old phrase.
  await ok(api.ybUpdateRecovery({ CloudPassword: "bmV3" }));
  await ok(api.ybSaveSettings({ ...writer, IsEnabled: true }));
  await ok(api.ybReportSuccess(writer));
  expect(await ok(api.ybGetSettings())).toMatchObject({ network: "WIFI_CELLULAR" });
  expect(await ok(api.ybGetRecovery())).toEqual({ cloudPassword: "bmV3", recoveryPhrase: "dHdv" });
  await ok(api.ybResetRecovery());
  expect(await ok(api.ybGetStatus())).toMatchObject({ hasRecovery: false });

  await api.reportContent({
    module: "user",
    identifier: ben.userNumber,
    quon: ben.userNumber,
    contentTitle: "Spam",
    comments: "",
    mediaUrl: "",
    content: "",
  });
  await api.deleteSpam(ben.userNumber);
  await api.addClientLog({}, "SOCKET_CONNECTION", ada.userNumber);
  // Checking `reason` keeps a rejection of another kind, such as a failed connection, from passing
  // for the expected refusal.
  await expect(api.translateTextToEnglish("Hallo")).rejects.toMatchObject({ reason: "refused" });
});

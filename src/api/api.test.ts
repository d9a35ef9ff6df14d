/*
 * Plays whole account stories with simulated phones against a test server: registering, renewing
 * tokens, blocking, moving to another phone, uploading and saving settings. One server runs for
 * all the tests, so its state carries over from one to the next. Each test therefore registers
 * accounts of its own and doesn't count on finding the server empty.
 */
import { startTestServer, type TestServer } from "@testing/network/server";
import {
  makeCurrent,
  ok,
  openPhone,
  register,
  registerPhone,
  signInRequest,
} from "@testing/phones/accounts";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createMemoryDevice } from "@/device/memory";

/**
 * Filled in by `beforeAll`, so it can be read inside tests and hooks but not while the file is
 * being loaded.
 */
let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());

test("a newcomer registers, signs in, adds a friend and outlives an expired token", async () => {
  const ben = await registerPhone(server, { userName: "Ben" });
  const phone = await openPhone(server);
  const api = phone.apiService;
  const ada = await register(phone, { userName: "Ada" });
  // Registration leaves a session behind. It is ended on the server first, then the local record
  // and the client are cleared, so that the sign-ins below start afresh.
  await api.logoutUser();
  phone.corvelService.clear();
  api.clearAPIInstance();

  const wrong = await api.loginUser(await signInRequest(phone, { ...ada, pin: "0000" }));
  expect(wrong).toMatchObject({ status: "error", data: { statusCode: "invalid-creds" } });
  expect(await ok(api.loginUser(await signInRequest(phone, ada)))).toMatchObject({
    loginStatus: "success",
    data: { userName: "Ada", publicKey: ada.publicKey },
  });
  await api.setAPIInstance();
  await makeCurrent(phone, ada);
  await ok(api.addFriend({ friendNumber: ben.userNumber, friendName: "Benny" }));

  // The server refuses this one in its own words.
  const toMyself = await api.addFriend({ friendNumber: ada.userNumber, friendName: "Me" });
  expect(toMyself).toMatchObject({ status: "error", data: { statusCode: "not_possible" } });

  const expired = phone.corvelService.get().authToken;
  server.expireTokens();
  // Sent together, so that several requests meet the expired token at once and all must get
  // through its renewal. The last two are asked for their success alone.
  const [referral, friends] = await Promise.all([
    ok(api.getUserReferral(ben.userNumber)),
    ok(api.getAllFriends()),
    ok(api.getCallLogs()),
    ok(api.getSettings()),
  ]);
  // `userName` is the name that Ada gave her friend, `userAlias` the one Ben registered with. He
  // hasn't added her, so `imHisFriend` is false.
  expect(referral).toMatchObject({
    publicKey: ben.publicKey,
    userName: "Benny",
    userAlias: "Ben",
    isInMyContacts: true,
    imHisFriend: false,
  });
  expect(friends).toEqual([{ userNumber: ben.userNumber }]);
  const renewed = phone.corvelService.get().authToken;
  expect(renewed).not.toBe(expired);
  // The account record and the encrypted preference must hold the same token after a renewal.
  expect(phone.prefService.getEncryptedTokenSync("x_access_token")).toBe(renewed);
});

test("an open app of an earlier release, which doesn't send the password, blocks and removes people all the same", async () => {
  const ben = await registerPhone(server, { userName: "Ben" });
  // Puts this module's `post` on the phone, so the test can send a body to which no endpoint
  // function has added the password.
  const load = () => import("./requests/userForms");
  const ada = await registerPhone(server, { userName: "Ada", load });
  const friend = { friendNumber: ben.userNumber };
  await ok(ada.apiService.addFriend({ ...friend, friendName: "Benny" }));
  for (const path of ["UserFriend/block", "UserFriend/unfreind"]) {
    // Repeated for each path, since the renewal during the first request would leave the second a
    // valid token. Without a WHERE clause it changes the tokens of all accounts on the shared
    // server.
    server.store.db.run("UPDATE tokens SET expiresAt = expiresAt - 3600000");
    expect(await ada.post(path, friend)).toMatchObject({ status: "ok" });
  }
  expect(await ok(ada.apiService.getUserReferral(ben.userNumber))).toMatchObject({
    isInMyContacts: false,
    isBlockedByMe: true,
  });
});

test("an account moves to another phone once its owner confirms", async () => {
  const old = await registerPhone(server);
  const phone = await openPhone(server);
  const api = phone.apiService;
  const request = await signInRequest(phone, old);

  const asked = await ok(api.loginUser(request));
  if (asked.loginStatus !== "device_change") throw new Error("The move needed no confirmation");
  // Refused before the confirmation; the same call has to succeed right after it.
  expect(await api.nodeAuth(old)).toMatchObject({ status: "error" });
  expect(await ok(api.confirmLoginUser(request))).toMatchObject({ userNumber: old.userNumber });
  await api.setNodeApiInstance(await ok(api.nodeAuth(old)));
  await api.nodeChangeDevice({
    userNumber: old.userNumber,
    deviceUDID: asked.deviceID,
    currentDeviceUDID: phone.device.info.uniqueId,
    clearData: true,
  });

  const left = { userNumber: old.userNumber, deviceUDID: old.device.info.uniqueId };
  expect(await old.apiService.checkNodeDeviceChange(left)).toBe(true);
  await old.apiService.deleteNodeDeviceChangeData(left);
  // The old phone can't renew its token after the move, so its request rejects instead of
  // resolving with an error status.
  await expect(old.apiService.getUserDetail()).rejects.toMatchObject({ reason: "not-renewed" });
});

test("an upload and a sticker read renew an expired token as well", async () => {
  const { apiService: api, device } = await registerPhone(server);
  const file = `${device.files.folders.cache}/sealed.txt`;
  await device.files.write(file, "sealed content");
  server.expireTokens();

  const { data: address } = await api.uploadMedia(file, "photo");
  expect(await (await fetch(address)).text()).toBe("sealed content");
  expect(await ok(api.getStickerPacks())).not.toEqual([]);
});

test("screenshot settings reach the server in a region without a friends host", async () => {
  const device = createMemoryDevice({ origin: server.url, region: "RU" });
  device.settings.setSetting("localRegion", "RU");
  const ada = await registerPhone(server, { device });
  await ada.apiService.updateSSPolicy({ ScreenshotPolicy: 1, FriendIds: "" });
  // The policy is read back through a new sign-in, which shows that the server has stored it.
  expect(await ok(ada.apiService.loginUser(await signInRequest(ada, ada)))).toMatchObject({
    data: { ssPolicy: 1 },
  });
});

/*
 * Runs push registration between a messenger with a scripted device, a test server and a push
 * service that hands out subscriptions. The tests change the permission, the lock, the line or the
 * account, then compare the state that `registerForPushes` returns with the token on the device
 * and the address in the server's store. What the watcher sets off runs in the background, so its
 * effects are polled for. The last test covers the look that the app takes by itself when no push
 * service is wanted.
 */
import { openPushService } from "@testing/network/pushService";
import { openMessenger, openServer } from "@testing/phones/messenger";
import { register } from "@testing/phones/registration";
import { expect, onTestFinished, test, vi } from "vitest";

/**
 * By default the server accepts the test's own push service. Another list of hosts makes it refuse
 * the phone's address.
 */
async function openNotified(pushHosts?: string[]) {
  const service = await openPushService();
  onTestFinished(service.close);
  const server = await openServer({ pushHosts: pushHosts ?? [service.origin] });
  const ada = await openMessenger(server, "Ada", {
    load: async () => ({
      ...(await import("./registration")),
      ...(await import("./ownLook")),
      ...(await import("@/core/appLock")),
      ...(await import("../security/shownContent")),
      ...(await import("../session/serverCopy")),
      ...(await import("../session/signOut")),
    }),
  });
  ada.device.answers.notificationPermission = 1;
  ada.device.answers.pushToken = service.subscribe("ada");
  // She has signed in long ago. From then on the server asks for more than her token.
  server.store.db.run("UPDATE tokens SET expiresAt = expiresAt - 3600000");
  const [phone] = server.store.devices.holding(ada.userNumber);
  // Looked up anew at each call, so that a poll sees the address change or disappear.
  const address = () => phone && server.store.pushAddresses.find(phone);
  return { ada, server, service, address, hasAddress: () => Boolean(address()) };
}

test("a phone registers whenever it may show the chats, and neither the decoy PIN nor a sign-out leaves it", async () => {
  const { ada, hasAddress } = await openNotified();
  const token = () => ada.device.notifications.getPushToken();
  ada.watchPushRegistration();
  ada.setPinLockShown(true);
  expect(await ada.registerForPushes()).toBe("off");
  ada.setPinLockShown(false);
  // The unlock has already made the watcher register. This call finds that attempt in `registered`
  // and shares its result.
  expect(await ada.registerForPushes()).toBe("on");
  expect(hasAddress()).toBe(true);
  expect(ada.device.acts).toContainEqual([
    "allowPushes",
    { account: ada.userNumber, words: expect.objectContaining({ Message: "New message" }) },
  ]);

  ada.device.answers.notificationPermission = 0;
  // Called on the device itself, past the registration module, as when a browser drops its
  // subscription along with the permission.
  await ada.device.notifications.silencePushes();
  expect(await ada.registerForPushes()).toBe("refused");
  // An iPhone's tab, which no permission would help.
  vi.spyOn(ada.device.lastingStorage, "placeToInstall").mockReturnValueOnce("homeScreen");
  // The place to install is looked at only when permission is lacking. With permission 1 the same
  // tab would go on to register.
  expect(await ada.registerForPushes()).toBe("uninstalled");
  ada.device.answers.notificationPermission = 1;
  expect(await ada.registerForPushes()).toBe("on");
  expect(await token()).toBeDefined();

  ada.setConcealing(true);
  ada.clearShownContent();
  await expect.poll(token).toBeUndefined();
  expect(await ada.registerForPushes()).toBe("off");
  // Silencing has cleared `registered`, so opening the chats with the real PIN leads to a whole
  // new registration and not to the remembered one.
  ada.openChats(ada.userNumber, ada.pin);
  await expect.poll(token).toBeDefined();

  await ada.signoutProcess({ isSilent: true });
  await expect.poll(token).toBeUndefined();
  expect(hasAddress()).toBe(false);
});

test("pushes show something from the moment that the phone is subscribed, though the app ends then", async () => {
  const { ada } = await openNotified();
  const { acts, notifications } = ada.device;
  const subscribed = new Promise<unknown[]>((resolve) => {
    // Takes down what the device has done up to the moment of subscribing, then never answers,
    // like an app that ends there. `allowPushes` must be in that list already, or an incoming push
    // would have no words to show.
    vi.spyOn(notifications, "subscribeToPushes").mockImplementationOnce(() => {
      resolve(acts.map(([act]) => act));
      return new Promise(() => {});
    });
  });
  void ada.registerForPushes();
  expect(await subscribed).toContain("allowPushes");
});

test("the server hears of a subscription that took the browser minutes, though the phone was put away meanwhile", async () => {
  const { ada, hasAddress } = await openNotified();
  const { notifications } = ada.device;
  const { subscribeToPushes } = notifications;
  let answer = () => {};
  const held = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const subscribing = vi.spyOn(notifications, "subscribeToPushes");
  // The real method was taken before the spy replaced it, so the held call still ends in a true
  // subscription.
  subscribing.mockImplementationOnce((key) => held.then(() => subscribeToPushes(key)));
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const registering = ada.registerForPushes();
  await expect.poll(() => subscribing.mock.calls).toHaveLength(1);
  // 40 s exceed the 30 s that a caller waits, so he hears "unreachable". The registration behind
  // it isn't stopped by that.
  vi.advanceTimersByTime(40_000);
  expect(await registering).toBe("unreachable");
  vi.useRealTimers();
  // The lock is shown before the browser answers. After subscribing, `register` looks at the
  // account, the decoy and the delivery type but not at the lock, so the address is still
  // reported.
  ada.setPinLockShown(true);
  answer();
  await expect.poll(hasAddress).toBe(true);
});

test("a registration that outlives its account doesn't silence the next one", async () => {
  const { ada } = await openNotified();
  const { apiService, device } = ada;
  const { getPushKey } = apiService;
  let answer = () => {};
  const held = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Fetched while Ada is signed in, so that the held call needs nothing more from the server when
  // it is released after her sign-out.
  const key = await getPushKey();
  vi.spyOn(apiService, "getPushKey").mockImplementationOnce(() => held.then(() => key));
  const late = ada.registerForPushes();
  // Signing out earlier could end the attempt before it reached the key, and then nothing would be
  // late.
  await vi.waitFor(() => expect(apiService.getPushKey).toHaveBeenCalled(), 20_000);
  await ada.signoutProcess({ isSilent: true });
  await apiService.setAPIInstance();
  await register(ada, { userName: "Eve" });
  expect(await ada.registerForPushes()).toBe("on");
  answer();
  // Ada's attempt finds another account once it has the key and stops before it touches the
  // device. Had it gone on to silence pushes, Eve's subscription would be lost, since the phone
  // has just one.
  expect(await late).toBe("off");
  expect(await device.notifications.getPushToken()).toBeDefined();
});

test("the server has a new address by the next unlock, should the browser change it in mid-run", async () => {
  const { ada, service, address } = await openNotified();
  ada.watchPushRegistration();
  expect(await ada.registerForPushes()).toBe("on");
  const first = address();
  ada.device.answers.pushToken = service.subscribe("ada anew");
  ada.setPinLockShown(true);
  // Only the unlock registers. The token on the device then differs from the one in `reported`,
  // which clears the remembered registration, where otherwise its "on" would simply be returned
  // again.
  ada.setPinLockShown(false);
  await expect.poll(address).not.toBe(first);
});

test("a phone that stays unlocked tells of its new address once it has a line", async () => {
  const { ada, service, address } = await openNotified();
  ada.watchPushRegistration();
  expect(await ada.registerForPushes()).toBe("on");
  const first = address();
  await ada.goOffline();
  ada.device.answers.pushToken = service.subscribe("ada anew");
  expect(await ada.registerForPushes()).toBe("unreachable");
  // The failure offline has cleared `registered`, and the socket's return makes the watcher try
  // again without any unlock.
  await ada.goOnline();
  await expect.poll(address).not.toBe(first);
});

test("a phone tells of its address anew once its session was ended elsewhere, or is unknown to a restored server", async () => {
  const { ada, server, hasAddress } = await openNotified();
  ada.watchPushRegistration();
  expect(await ada.registerForPushes()).toBe("on");
  for (const phone of server.store.devices.holding(ada.userNumber)) {
    server.store.tokens.revokeForDevice(phone);
    server.store.pushAddresses.remove(phone);
  }
  // The device's token is still the same, so a changed session token is the only sign that the
  // server has forgotten the address.
  await ada.apiService.getAuthToken(true);
  await ada.goOffline();
  await ada.goOnline();
  await expect.poll(hasAddress).toBe(true);
});

test("a phone that stays unlocked follows what another device chooses", async () => {
  const { ada } = await openNotified();
  const token = () => ada.device.notifications.getPushToken();
  const chosenElsewhere = async (nDeliveryType: string) => {
    // The server is changed first and the app then follows it, so the choice arrives as one made
    // on another device would. The watcher reacts because the delivery type differs while the user
    // number stays the same.
    await ada.apiService.updateUser({ nDeliveryType });
    await ada.followServer();
  };
  ada.watchPushRegistration();
  expect(await ada.registerForPushes()).toBe("on");
  await chosenElsewhere("slow");
  await expect.poll(token).toBeUndefined();
  await chosenElsewhere("instant");
  await expect.poll(token).toBeDefined();
});

test("it says why nothing would arrive, and tries again", async () => {
  const { ada } = await openNotified(["https://push.example.org"]);
  const { answers } = ada.device;
  expect(await ada.registerForPushes()).toBe("unwanted");
  const token = answers.pushToken;
  answers.pushToken = undefined;
  // Each failure clears `registered`, so the next call makes a real attempt and can come to a
  // different answer.
  expect(await ada.registerForPushes()).toBe("unreachable");
  answers.pushToken = token;
  answers.notificationPermission = 0;
  expect(await ada.registerForPushes()).toBe("refused");
});

test("without a push service the app looks by itself, and tells of the same message once", async () => {
  const { ada, server } = await openNotified();
  expect(await ada.registerForPushes()).toBe("on");
  await ada.apiService.updateUser({ nDeliveryType: "slow" });
  await ada.corvelService.set({ nDeliveryType: "slow" });
  expect(await ada.registerForPushes()).toBe("off");
  // The service is given up in the background, after "off" has been returned.
  await expect.poll(() => ada.device.notifications.getPushToken()).toBeUndefined();
  const told = () => ada.device.acts.filter(([act]) => act === "showNotification");
  ada.transport.disconnectSocket();
  ada.device.setAppState("background");
  // Nothing waits yet, so no number exceeds the 0 that is assumed before anything was told.
  await ada.look();
  expect(told()).toEqual([]);

  const [phone] = server.store.devices.holding(ada.userNumber);
  const message = { created: "1", sender: "1", kind: "message text", body: {} };
  const wait = (conversationId: string, sender = "1") =>
    phone && server.store.inbox.put(phone, { ...message, conversationId, sender });
  wait("chat_room_1");
  await ada.look();
  // The second look gets the same number, and only a greater one is news.
  await ada.look();
  expect(told()).toEqual([["showNotification", "Yarvo", "New message"]]);
  wait("chat_room_2");
  await ada.look();
  expect(told()).toHaveLength(2);
  // Once the newest has been erased, the one before it is no news.
  if (phone) server.store.inbox.removeOfChat(phone, "chat_room_2", message.kind);
  // Say 7 was told, then 8. With 8 erased the server answers 7, which isn't above the remembered
  // 8.
  await ada.look();
  expect(told()).toHaveLength(2);

  const eve = "300000001";
  server.store.accounts.create(eve, ada.publicKey, {});
  server.store.contacts.block(ada.userNumber, eve);
  wait("chat_room_3", eve);
  // The message does wait in the inbox, but its sender is blocked and so it must not count as
  // news.
  await ada.look();
  expect(told()).toHaveLength(2);

  // A decoy's empty app tells of nothing. Its lock does, as any other.
  wait("chat_room_4");
  ada.setConcealing(true, "decoy");
  // Under the decoy the look returns before it remembers anything, so the same message is still
  // news once the lock is shown.
  await ada.look();
  expect(told()).toHaveLength(2);
  ada.setPinLockShown(true);
  await ada.look();
  expect(told()).toHaveLength(3);
});

/** The owner has signed in on another phone, and has had this one, which is lost, erase its chats. */
import { caughtUp, eventually, say, textsOf } from "@testing/phones/chatting";
import { befriend, openServer } from "@testing/phones/messenger";
import { register } from "@testing/phones/registration";
import {
  DECOY_PIN,
  load,
  openGuarded,
  openGuardedWith,
  switchOnDecoyPin,
  WRONG_PIN,
} from "@testing/phones/security";
import { expect, onTestFinished, test, vi } from "vitest";

vi.mock("@/ui/shell/keyboard");
vi.mock("../boot/splash");

/**
 * Sets up a phone with a decoy PIN, a friend and one received message, then cuts it off from the
 * server. It hands back two ways of ordering the erasure, and a check for what is left. The order
 * comes while the phone is away, so the phone learns of it only through what it does next.
 */
async function lostPhone() {
  // Node has no such function, and nobodyWaits calls it once the lock opens, to let the list be
  // painted first.
  vi.stubGlobal("requestAnimationFrame", setTimeout);
  onTestFinished(() => void vi.unstubAllGlobals());
  const server = await openServer();
  const ben = await openGuarded(server, "Ben");
  const ada = await openGuardedWith(server, async () => ({
    ...(await load()),
    ...(await import("../firstScreen")),
    ...(await import("./startAccount")),
    ...(await import("./startRun")),
    ...(await import("../lifecycle/appState")),
    ...(await import("@/core/prefs")),
    ...(await import("@/core/time/idle")),
    ...(await import("@/services/retention/selfDestruct")),
    ...(await import("@/services/server/versions")),
    ...(await import("@/services/session/rememberedList")),
  }));
  onTestFinished(() => ada.device.screen.killApp());
  await befriend(ada, ben);
  await switchOnDecoyPin(ada);
  await say(ben, ada, "the key is under the mat");
  await eventually(() => textsOf(ada, ben)).toHaveLength(1);
  // Whoever has something to say connects at once, as does a start after an update.
  await caughtUp(server, ada);
  ada.setCurrentAppVersion();
  ada.prefs.EMIT_APP_VERSION_V8.of(ada.userNumber).set(true);
  ada.transport.closeSocket();
  // The server has to have noticed the closed socket, or the order could find the phone still
  // connected.
  await eventually(() => server.store.devices.isConnected(ada.userNumber)).toBe(false);

  const { userNumber } = ada;
  // Gives the account a new primary phone, seen just now, and marks this device's data for
  // clearing. That changes the server's store alone; nothing is done on the phone itself.
  function order(): void {
    const next = { account: userNumber, udid: "the next phone" };
    server.store.devices.makePrimary(next);
    server.store.devices.setLastSeen(next, Date.now());
    server.store.devices.setClearData({ ...next, udid: ada.device.info.uniqueId }, true);
  }
  /** The same for a laptop that was linked to her phone. */
  async function unlink(): Promise<void> {
    const { uniqueId: Key } = ada.device.info;
    const phone = { account: userNumber, udid: "her phone" };
    server.store.devices.makePrimary(phone);
    // This device becomes a linked one first. The request then goes out with a token of her phone
    // and names this device as the one to remove.
    server.store.devices.setRole({ ...phone, udid: Key }, "linked");
    const Authorization = `Bearer ${server.store.tokens.issue({ kind: "user", ...phone })}`;
    await fetch(`${server.url}/v9/api/users/rmdevice`, {
      method: "POST",
      headers: { Authorization, "Content-Type": "application/json" },
      body: JSON.stringify({ Key }),
    });
  }
  const known = () => ada.dbService.getAllFriendsNumbers(userNumber);
  // Without this, the later wait for an empty list would also pass on a phone that had no friends
  // to begin with.
  expect(await known()).not.toEqual([]);
  return { ada, order, unlink, known };
}

type Lost = Awaited<ReturnType<typeof lostPhone>>["ada"];

/** As fast as a thumb goes, so that the start never finds a pause. */
async function guess(ada: Lost): Promise<void> {
  for (let count = 0; count < 4; count++) {
    ada.noteActivity();
    await ada.handlePinCallback(WRONG_PIN);
  }
}

test.each<[string, (ada: Lost) => unknown]>([
  ["lies there", () => {}],
  ["is given wrong PINs, one after the other", guess],
  ["is opened with its decoy PIN", (ada) => ada.handlePinCallback(DECOY_PIN)],
  ["is signed out at its lock at once", (ada) => ada.signoutProcess()],
  [
    "is tapped on and on",
    (ada) => {
      const tapping = setInterval(ada.noteActivity, 100);
      onTestFinished(() => clearInterval(tapping));
    },
  ],
])("a lost phone that %s carries out the order to erase its chats", async (_, find) => {
  const { ada, order, known } = await lostPhone();
  order();
  ada.checkSixDigit();
  ada.revealApp();
  void ada.startRun();
  // Neither call is awaited, since the start has to be under way while the finder does his part.
  void ada.startSignedIn(ada.corvelService.get());
  await find(ada);
  // Somebody who keeps typing holds up a start for 5000 ms at the longest, so 12 s leave room for
  // that limit and for the erasure after it.
  await expect.poll(known, { timeout: 12_000 }).toEqual([]);
});

test("a decoy for which nobody is asked again carries out the order once somebody comes back to it", async () => {
  const { ada, order, known } = await lostPhone();
  ada.watchAppState();
  ada.checkSixDigit();
  ada.revealApp();
  void ada.startRun();
  await ada.handlePinCallback(DECOY_PIN, true);
  order();
  ada.device.setAppState("background");
  ada.device.setAppState("active");
  // Right after the return the phone is open and its one friend is still known, so the erasure
  // hasn't happened yet; the poll below waits for it.
  expect([ada.isAppLocked(), await known()]).toEqual([false, [expect.anything()]]);
  await expect.poll(known).toEqual([]);
});

test.each(["phone", "laptop", "phone that was made to forget the account"])(
  "a %s that was signed out before the order came carries it out at its next start, once",
  async (kind) => {
    const { ada, order, unlink, known } = await lostPhone();
    if (kind === "laptop") ada.prefs.IS_LINKED_DEVICE.of(ada.userNumber).set(true);
    // As when its password has been changed elsewhere.
    await ada.signoutProcess({ staysLinked: true });
    // Anybody may do so on the start page, and the chats stay.
    if (kind.includes("forget")) await ada.deleteRememberedAccount(ada.userNumber);
    if (kind === "laptop") await unlink();
    else order();
    // Nobody is signed in by now, so this is the path that has to find the order for an account
    // which was here before. It isn't awaited; the poll sees its result.
    ada.startSignedOut();
    await expect.poll(known).toEqual([]);
    const { userNumber } = ada;
    // Once the server lists no order for the account any more, a further start has nothing left to
    // carry out. That is the "once" of the title.
    const ordered = async () => (await ada.apiService.orderedErasures([userNumber])).data;
    await expect.poll(ordered).toEqual([]);
  },
);

test.each([
  ["as it connects", false],
  ["at its next heartbeat", true],
])(
  "a laptop that is unlinked while another account is open on it erases itself %s",
  async (_, isConnected) => {
    const { ada, unlink, known } = await lostPhone();
    ada.prefs.IS_LINKED_DEVICE.of(ada.userNumber).set(true);
    await ada.signoutProcess({ staysLinked: true });
    await ada.apiService.setAPIInstance();
    await register(ada, { userName: "Eve" });
    if (isConnected) {
      await ada.goOnline();
      await ada.settingsFollowed();
      // This empty step waits its turn behind what connecting began. Without it, a check from back
      // then could come upon the unlinking, and the heartbeat would prove nothing.
      await ada.eraseInTurn("Waiting for what the connection began", async () => {});
    }
    await unlink();
    // The unlinking alone leaves the chats in place, so what empties the list is the step that
    // follows.
    expect(await known()).not.toEqual([]);
    // A connected laptop asks for its message count, which is the heartbeat of the title. The
    // other one has been offline and connects only now, after the unlinking.
    if (isConnected) await ada.transport.getMessageCount();
    else await ada.goOnline();
    await expect.poll(known).toEqual([]);
  },
);

/** What the server believes of a device, and what that has, after each way to lose its session and each way back. */
import type { TestServer } from "@testing/network/server";
import { chatOf, eventually, say, textsOf } from "@testing/phones/chatting";
import { codeOn, link, loadLinking, outcomeOf } from "@testing/phones/linking";
import { type Messenger, openFriends, openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { typed } from "@/core/typed";

/**
 * Imported on call and spread into one object, whose members a `Device` then carries, such as
 * `device.SignIn`. Where two modules export the same name, the later line wins.
 */
const load = async () => ({
  ...(await loadLinking()),
  ...(await import("@/account/changePin/savePin")),
  ...(await import("@/account/dialogs/askToLeave")),
  ...(await import("@/account/dialogs/signOut")),
  ...(await import("@/account/lock/waysOut")),
  ...(await import("@/account/login/flow/SignIn")),
  ...(await import("@/account/twoStep/codes")),
  ...(await import("@/services/retention/selfDestruct")),
  ...(await import("@/services/session/removeAccount")),
  ...(await import("@/services/session/signOut")),
  ...(await import("@/core/alerts")),
  ...(await import("@/core/appLock")),
  ...(await import("@/core/changedPin")),
  ...(await import("@/core/texts")),
});
type Device = Messenger<Awaited<ReturnType<typeof load>>>;

interface World {
  server: TestServer;
  phone: Device;
  laptop: Device;
}

/** With the right PIN, and the mailed code where that is owed. */
async function enter({ server, phone: { userNumber, pin } }: World, device: Device) {
  const signIn = new device.SignIn(userNumber);
  const asked = await signIn.onLoginPin(pin);
  // The sign-in may stop to ask about another device; confirming goes on without deleting data.
  // Either way it has to end signed in.
  const outcome =
    asked.kind === "deviceChange"
      ? await signIn.confirmDeviceChange({ ...asked.other, isDeleteData: false })
      : asked;
  expect(outcome).toEqual({ kind: "signedIn" });
  // The server's account decides whether a code is owed, as the cases set the address there. The
  // code has to be mailed before it can be read.
  if (!server.store.accounts.get(userNumber).profile.twoStepEmail) return;
  await device.mailSignInCode();
  expect(await device.passSecondStep(await server.lastMailedCode())).toEqual({ kind: "ok" });
}

async function withoutLine(device: Device, work: () => Promise<unknown>): Promise<void> {
  await device.goOffline();
  await work();
  device.line.restore();
  device.device.setConnected(true);
}

/** Whoever shares it may want to get at his own account. */
function logOutAtLock(device: Device): Promise<void> {
  // The lock has to be up before the call, and the alert is answered with yes, as nobody is there
  // to tap it.
  device.setPinLockShown(true);
  vi.spyOn(device.plainAlerts, "ask").mockResolvedValue(true);
  return device.signOutOfLock(() => {});
}

interface Loss {
  of: "laptop" | "phone";
  /**
   * Whether a message stored on the laptop alone must still be there at the end. Checked for
   * laptops only.
   */
  keepsChats: boolean;
  /** It takes two-step verification. */
  isAtCode?: true;
  lose(world: World): Promise<unknown>;
}

const LOSSES: Record<string, Loss> = {
  "a laptop that was logged out": {
    of: "laptop",
    keepsChats: false,
    lose: ({ laptop }) => laptop.signoutProcess(),
  },
  "a laptop that was logged out without a line": {
    of: "laptop",
    keepsChats: false,
    lose: ({ laptop }) => withoutLine(laptop, () => laptop.signoutProcess()),
  },
  "a laptop that was killed before it had erased all": {
    of: "laptop",
    keepsChats: false,
    // The kill is played by stopping halfway: the session is given up and the removal noted as
    // owed, but the erasing is left to the way back. `makeWay` alone keeps the chats, as a case
    // below expects.
    async lose({ phone, laptop }) {
      await laptop.makeWay();
      await laptop.prefs.REMOVAL_OWED.of(phone.userNumber).save(true);
    },
  },
  "a laptop whose session a new PIN has ended": {
    of: "laptop",
    keepsChats: true,
    async lose({ phone, laptop }) {
      await phone.savePin(typed("1379"));
      // `enter` signs in with the phone's `pin`, so this has to follow the change, or the way back
      // would try the old one.
      phone.pin = typed("1379");
      await laptop.leaveEndedSession({ isForgotten: false });
    },
  },
  "a laptop that has made way for another account": {
    of: "laptop",
    keepsChats: true,
    lose: ({ laptop }) => laptop.makeWay(),
  },
  "a laptop that somebody has logged out at its lock": {
    of: "laptop",
    keepsChats: true,
    lose: ({ laptop }) => logOutAtLock(laptop),
  },
  "a laptop that somebody has logged out behind its decoy": {
    of: "laptop",
    keepsChats: true,
    lose({ laptop }) {
      laptop.setConcealing(true, "decoy");
      return laptop.signOut(false);
    },
  },
  "a laptop on which somebody has turned back at the mailed code": {
    of: "laptop",
    keepsChats: true,
    isAtCode: true,
    // The right PIN brings the sign-in as far as the mailed code, and there it is given up.
    async lose({ phone: { userNumber, pin }, laptop }) {
      await laptop.leaveEndedSession({ isForgotten: false });
      await new laptop.SignIn(userNumber).onLoginPin(pin);
      await laptop.turnBackFromCode();
    },
  },
  "a phone that the account was taken off at its lock": {
    of: "phone",
    keepsChats: false,
    async lose({ phone }) {
      phone.setPinLockShown(true);
      await phone.signoutProcess();
      await phone.removeAccount(phone.userNumber);
    },
  },
};

const WAYS_BACK: Record<string, (world: World, device: Device) => Promise<unknown>> = {
  "by the PIN": enter,
  "by a link": ({ phone }, laptop) => link(phone, laptop),
  async "by the PIN, after a link that has broken off"(world, laptop) {
    // The outcome is listened for before the link begins. The first progress above zero cuts the
    // link, so the transfer breaks off after it has begun, and `stop` keeps later progress from
    // cutting anything more.
    const outcome = outcomeOf(world.phone);
    const stop = laptop.subscribeTo(laptop.EListners.syncProgress, ({ completed }) => {
      if (completed > 0) laptop.device.cutDeviceLinks();
    });
    world.phone.linkDevice(await codeOn(laptop));
    expect(await outcome).toBe("sync_failed");
    stop();
    // As at its next start.
    await laptop.executeSelfDestructProcedure();
    await enter(world, laptop);
  },
};

/**
 * Forty cases: seven laptop losses with five ways each (PIN and broken link with and without a
 * code, whole link without), three for the loss at the mailed code, which always has one, and two
 * for the phone, which returns by the PIN alone.
 */
const cases = Object.entries(LOSSES)
  .flatMap(([who, loss]) =>
    Object.entries(WAYS_BACK).flatMap(([way, comeBack]) =>
      [false, true].map((hasCode) => ({ ...loss, who, way, comeBack, hasCode })),
    ),
  )
  .filter(({ of, way }) => of === "laptop" || way === "by the PIN")
  .filter(({ isAtCode, way, hasCode }) =>
    // A link asks for none.
    isAtCode ? hasCode : !hasCode || way !== "by a link",
  );

test.each(cases)(
  "$who reads again what friends write, once it is back $way (mailed code: $hasCode)",
  async ({ of, keepsChats, lose, comeBack, hasCode }) => {
    const server = await openServer();
    const { ada: phone, ben } = await openFriends(server, { load });
    const { userNumber } = phone;
    await say(phone, ben, "before");
    const laptop = await phone.openSecondDevice();
    const chatId = chatOf(phone, ben);
    const row = { isMessageFor: userNumber, conversationId: chatId, created: "1", time: "1" };
    const text = { type: "text", user: userNumber, content: "only here" };
    // Goes into the laptop's database alone. The phone has no copy to give back, so finding it at
    // the end shows that the laptop kept its chats.
    await laptop.dbService.addBackupMessage({ ...row, ...text });
    // Set only now, after the laptop was opened, so that just the loss and the way back meet the
    // mailed code.
    if (hasCode) server.store.accounts.update(userNumber, { twoStepEmail: "ada@example.org" });

    const world = { server, phone, laptop };
    const device = world[of];
    await lose(world);
    await comeBack(world, device);

    const holders = server.store.devices.holding(userNumber).map(({ udid }) => udid);
    const holding = [phone, laptop].filter((it) => holders.includes(it.device.info.uniqueId));
    expect(holding).toContain(device);
    // Equal lengths mean that the server lists no device beyond these two, such as an entry left
    // over from before the loss.
    expect(holding).toHaveLength(holders.length);
    const key = server.store.accounts.get(userNumber).publicKey;
    const known = async () => (await ben.dbService.getFriendByNumber(userNumber))?.publicKey;
    // Ben has to hold the account's present key before he writes; it reaches him in its own time,
    // hence the wait.
    await eventually(known).toBe(key);
    await say(ben, phone, "after");
    for (const holder of holding) await eventually(() => textsOf(holder, ben)).toContain("after");
    expect(device.isHeldForPin()).toBe(false);
    if (of === "laptop")
      expect((await textsOf(laptop, ben)).includes("only here")).toBe(keepsChats);
  },
);

test("a laptop that somebody has logged out at its lock is still listed on the phone, which can have it erased", async () => {
  const server = await openServer();
  const phone = await openMessenger(server, "Ada", { load });
  const laptop = await phone.openSecondDevice();
  const { userNumber } = phone;
  await logOutAtLock(laptop);
  await phone.noteOtherDevices(userNumber);
  const [listed] = (await phone.dbService.getUserDeviceInfo()).filter((it) => !it.isPrimary);
  // The account is still on the laptop, so the empty list at the end comes from the phone's
  // removal and not from the logout.
  expect(await laptop.dbService.getStoredAccounts()).toContain(userNumber);
  await phone.removeLinkedDevice(listed?.deviceUdid ?? "");
  // As at its next start, or once somebody else's account has connected.
  await laptop.executeSelfDestructProcedure();
  expect(await laptop.dbService.getStoredAccounts()).toEqual([]);
});

test("a laptop that is killed as somebody logs in again still knows that the phone wants his notes", async () => {
  const server = await openServer();
  const phone = await openMessenger(server, "Ada", { load });
  const laptop = await phone.openSecondDevice();
  const { userNumber } = phone;
  await laptop.leaveEndedSession({ isForgotten: false });
  const listing = vi.spyOn(laptop.socketService, "getUserDevice");
  // The answer never comes, which holds the laptop between signing in and learning of its devices.
  // Waiting for the call makes sure that the kill falls in that gap.
  listing.mockReturnValue(new Promise(() => {}));
  await enter({ server, phone, laptop }, laptop);
  await eventually(() => listing.mock.calls).toHaveLength(1);

  await laptop.goOffline();
  const reopened = await laptop.restart();
  // Written before the laptop is online, while it can't tell whether another device wants the
  // note. It has to reach the phone all the same, and the mark is cleared once the devices are
  // known.
  await reopened.sendText({ to: userNumber, text: "Bread" });
  await reopened.goOnline();
  await eventually(() => textsOf(phone, phone)).toEqual(["Bread"]);
  await eventually(() => reopened.prefs.DEVICES_UNKNOWN.of(userNumber).get()).toBe(false);
  expect(await reopened.dbService.isOnlyDevice()).toBe(false);
});

test("whoever logs out again before his devices are listed is told that they lose their chats", async () => {
  const server = await openServer();
  const phone = await openMessenger(server, "Ada", { load });
  const laptop = await phone.openSecondDevice();
  // At its lock, the laptop stays linked.
  phone.setPinLockShown(true);
  await phone.signoutProcess();
  // With the list never answered, the phone can't learn that the laptop is still linked, so it has
  // to name the loss of the chats as the one cost.
  vi.spyOn(phone.socketService, "getUserDevice").mockReturnValue(new Promise(() => {}));
  await enter({ server, phone, laptop }, phone);
  const warning = phone.translateText("LINK_DEVICE_LEARN_MORE_DESC_04");
  expect(await phone.costsOfLeaving()).toEqual([warning]);
});

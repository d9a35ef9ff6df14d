import type { Settings } from "@server/settings";
import { onTestFinished } from "vitest";
import { typed } from "@/core/typed";
import { createMemoryDevice, type MemoryDevice } from "@/device/memory";
import { type Line, openLine } from "../network/line";
import { startTestServer, type TestServer } from "../network/server";
import { wireWithoutScreen } from "../outputs";
import { type Account, makeCurrent, ok, openPhone, type Phone, register } from "./accounts";

interface Server {
  port: number;
}

export interface MessengerOptions<Extra> {
  /** Imports what else the test needs of this phone, after the wiring and again at each restart. */
  load?: () => Promise<Extra>;
  pin?: string;
  /** False leaves the first connection to the test. */
  connect?: boolean;
}

async function loadWiredRooms() {
  const { wireRooms } = await import("@/app/wiring");
  const transport = await import("@/transport");
  const { subscribeTo } = await import("@/core/events");
  const { EListners } = await import("@/core/channels");
  const { appStore } = await import("@/core/store");
  const { socketState } = await import("@/core/state/socket");
  const { callState } = await import("@/core/state/calls");
  const { chatInFront } = await import("@/core/state/chatInFront");
  const { getChangedFriend } = await import("@/messaging/friends/lookup");
  const { groupEngine, mediaEngine, stickerEngine } = await import("@/messaging/engines");
  const { engine } = await import("@/messaging/media/engine");
  const { engine: stickers } = await import("@/messaging/stickers/engine");
  const { engine: groups } = await import("@/groups");
  const { backupEngine } = await import("@/core/engines/backup");
  const { engine: backup } = await import("@/backup");
  wireRooms();
  // The engines are imported here: at first use, they would belong to whichever phone was opened last.
  mediaEngine.install(async () => engine);
  stickerEngine.install(async () => stickers);
  groupEngine.install(async () => groups);
  backupEngine.install(async () => backup);
  await wireWithoutScreen();
  const { socketService, cryptoService } = transport;
  const { transportPorts, provideTransportPorts } = await import("@/transport/ports");
  const { followConnection } = transportPorts;
  let settingsFollowed: Promise<unknown> = Promise.resolve();
  provideTransportPorts({
    ...transportPorts,
    followConnection: (openedAt) => {
      const followed = followConnection(openedAt);
      settingsFollowed = Promise.allSettled([followed]);
      return followed;
    },
  });
  return {
    transport,
    transportPorts,
    socketService,
    cryptoService,
    subscribeTo,
    EListners,
    appStore,
    callState,
    chatInFront,
    getChangedFriend,
    socketState,
    /** Resolves once the latest connection has brought the account's settings. */
    settingsFollowed: () => settingsFollowed,
  };
}

type Rooms = Awaited<ReturnType<typeof loadWiredRooms>>;

interface Levers<Extra> {
  /** Cutting it directly leaves the app to find out by itself. */
  line: Line;
  /** Cuts the phone's wire, HTTP included, and leaves the app running. */
  goOffline(): Promise<void>;
  /** Mends the wire and connects. Resolves at `INIT`: waiting messages are still on their way. */
  goOnline(): Promise<void>;
  /** Kills the app and starts it on what it had stored. A phone that was offline stays so. */
  restart(): Promise<Messenger<Extra>>;
  /** A linked device of the same account, with its keys and none of its friends or chats. */
  openSecondDevice(): Promise<Messenger<Extra>>;
}

/** The whole client without its screens, signed in, on a device and a wire of its own. */
export type Messenger<Extra = unknown> = Phone & Account & Rooms & Levers<Extra> & Extra;

interface Setup<Extra> extends MessengerOptions<Extra> {
  server: Server;
  line: Line;
  device: MemoryDevice;
  signIn(phone: Phone): Promise<Account>;
}

async function newDevice(server: Server): Promise<{ line: Line; device: MemoryDevice }> {
  const line = await openLine(server.port);
  onTestFinished(() => line.close());
  return { line, device: createMemoryDevice({ origin: `http://127.0.0.1:${line.port}` }) };
}

async function launch<Extra>(setup: Setup<Extra>): Promise<Messenger<Extra>> {
  const { server, line, device, load, connect = true } = setup;
  const phone = await openPhone(
    { url: device.info.origin },
    {
      device,
      load: async () => Object.assign(await loadWiredRooms(), await load?.()),
    },
  );
  const { transport, globalState } = phone;
  // Timers of a stopped app still fire in the test's process. Signed out, they connect nothing.
  function kill(): void {
    globalState.currentUser = null;
    transport.closeSocket();
  }
  onTestFinished(kill);

  const account = await setup.signIn(phone);
  if (connect) await transport.InitSocket();

  const levers: Levers<Extra> = {
    line,
    async goOffline() {
      line.cut();
      device.setConnected(false);
      transport.disconnectSocket();
    },
    async goOnline() {
      line.restore();
      device.setConnected(true);
      // An attempt to connect that began while the wire was cut may be about to fail.
      await transport.InitSocket().catch(() => transport.InitSocket());
    },
    async restart() {
      const isOnline = device.network.isConnected();
      const restarted = device.restart();
      kill();
      restarted.setConnected(isOnline);
      return launch({
        ...setup,
        device: restarted,
        connect: isOnline && account.userNumber !== "",
        // The phone's owner has entered the PIN once more.
        async signIn(started) {
          started.openChats(account.userNumber, account.pin);
          started.admitOwner(account.userNumber, account.pin);
          return account;
        },
      });
    },
    async openSecondDevice() {
      const second = await newDevice(server);
      const { uniqueId: deviceUdid, deviceName } = second.device.info;
      const { publicKey: devicePublicKey } = await phone.cryptoService.getUserKeys();
      const details = { deviceUdid, deviceName, devicePublicKey, deviceToken: "" };
      await ok(phone.apiService.addNewDevice({ ...phone.deviceFields(), ...details }));
      const signIn = async (linked: Phone) => {
        await makeCurrent(linked, account);
        // Set as linking does. Without it, both devices would now and then give one id to two messages.
        await linked.prefs.IS_LINKED_DEVICE.of(account.userNumber).save(true);
        return account;
      };
      const linked = await launch({ ...setup, ...second, connect: true, signIn });
      // A first connection brings the contacts ahead of the chats.
      await linked.transport.conversationsMerged();
      return linked;
    },
  };
  return Object.assign(phone, account, levers);
}

/** A newly registered account on a connected phone, which is switched off when the test ends. */
export async function openMessenger<Extra = unknown>(
  server: Server,
  userName: string,
  options: MessengerOptions<Extra> = {},
): Promise<Messenger<Extra>> {
  const signIn = (phone: Phone) => register(phone, { userName, pin: options.pin });
  const phone = await launch({ ...options, ...(await newDevice(server)), server, signIn });
  // Many a test then stores a setting of which the server knows nothing. This answer would undo it.
  await phone.settingsFollowed();
  return phone;
}

/** A device on which nobody has signed in yet. */
export async function openBlankMessenger<Extra = unknown>(
  server: Server,
  options: MessengerOptions<Extra> = {},
): Promise<Messenger<Extra>> {
  const nobody = {
    userNumber: "",
    userName: "",
    pin: typed(""),
    password: "",
    publicKey: "",
    privateKey: "",
  };
  const signIn = async () => nobody;
  return launch({ ...options, ...(await newDevice(server)), server, connect: false, signIn });
}

/** A server that stops when the test ends. */
export async function openServer(settings?: Partial<Settings>): Promise<TestServer> {
  const server = await startTestServer(settings);
  onTestFinished(() => server.stop());
  return server;
}

/** Stores `friend` on `phone` as the server describes them, with the agreed key. */
export async function storeFriend(phone: Messenger, friend: Account): Promise<void> {
  await phone.getChangedFriend(friend.userNumber);
}

/** Copies what is recorded of the account to another of its devices, which keeps its own token. */
export async function copyRecord(from: Messenger, to: Messenger): Promise<void> {
  const { authToken, authTokenRefreshDate, x_access_token, x_access_tokenRefreshDate, ...record } =
    from.corvelService.get();
  await to.corvelService.set(record);
}

/** Puts the account's devices on record, as a sign-in does. Without it, the others are told nothing. */
export async function noteDevices(phone: Messenger, ...others: Messenger[]): Promise<void> {
  for (const { device } of [phone, ...others]) {
    await phone.dbService.addOrUpdateUserDevice({ deviceUdid: device.info.uniqueId });
  }
}

/** Each has the other as a contact, on the server and on the phone. They have no chat yet. */
export async function befriend(a: Messenger, b: Messenger): Promise<void> {
  const add = (owner: Messenger, { userNumber, userName }: Account) =>
    ok(owner.apiService.addFriend({ friendNumber: userNumber, friendName: userName }));
  await Promise.all([add(a, b), add(b, a)]);
  await Promise.all([storeFriend(a, b), storeFriend(b, a)]);
}

/** Two contacts on connected phones. */
export async function openFriends<Extra = unknown>(
  server: Server,
  options?: MessengerOptions<Extra>,
) {
  const ada = await openMessenger(server, "Ada", options);
  const ben = await openMessenger(server, "Ben", options);
  await befriend(ada, ben);
  return { ada, ben };
}

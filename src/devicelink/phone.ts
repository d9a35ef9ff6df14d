/** The side that has the account, and reads the other device's code. */
import * as z from "zod/mini";
import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { delay } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import { ownRecord } from "@/core/corvel";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { allOf, emitLocalEvent, subscribeTo } from "@/core/events";
import { secrets } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { resumeKeyChange } from "@/messaging/keys/rotation";
import { emitnewDeviceAdded } from "@/messaging/telling/ownDevices";
import { generateSharedSecretKey } from "@/services/session/devices";
import { cryptoService, socketService } from "@/transport";
import { ExpectedError } from "@/wire/expected";
import { parseJson, recordFrom } from "@/wire/json";
import { DEVICE_SCANNED } from "@/wire/socket/linking";
import { checked } from "@/wire/socket/shapes";
import { isProvenBy, readCode } from "./code";
import { describeDevice, deviceInfoShape, type LinkDeviceInfo } from "./deviceInfo";
import { beginPairing, LinkError, type Pairing, type Signal, WORKING_MS } from "./pairing";
import { readAccount, SEND_MORE, sendAccount } from "./transfer";

/** A device that introduces itself several times is taken at its last word. */
const LAST_WORD_MS = 1000;
const BEFORE_SENDING_MS = 500;

const answerShape = z.object({
  answer: z.object({ type: z.literal("answer"), sdp: z.string() }),
});
const verdictShape = z.object({ type: z.enum(["completed", "End"]) });

/** A device that is linked again right after a failure must not be removed by the clean-up. */
let removal: Promise<void> = Promise.resolve();

type Registration = ReturnType<typeof apiService.addNewDevice>;

/**
 * Takes back what the server and this phone know of a device that wasn't linked after all. One that was linked before
 * stays so: removed, it would erase its chats. Where the answer is lost, the server drops by itself what never signs in.
 */
export function rollbackDeviceRegistration(
  account: string,
  deviceUdid: string,
  /** One that is still on its way would come after the removal. */
  registration: Registration,
): void {
  const remove = async () => {
    const answer = await registration.catch(() => undefined);
    if (answer?.data !== "") return;
    await dbService.deleteDeviceByUDID(deviceUdid, account);
    if (currentUserNumber() !== account) return;
    try {
      await apiService.removeSecondaryDevice({ Key: deviceUdid });
    } catch (error) {
      logFailure("Unlinking a device", error);
      // This event waits for a connection.
      socketService.emitSocketEvent("logoutUser", { deviceUdid, from: account });
    }
  };
  removal = tolerate("Taking a link back", removal.then(remove));
}

/** Word that a device was unlinked may be late, and mean an earlier try. In doubt it means this one. */
async function isRegistered(account: string, deviceUdid: string): Promise<boolean> {
  const asked = socketService.getUserDevice(account);
  const devices = await tolerate("Asking for the device that is being linked", asked, []);
  return devices.some((device) => recordFrom(device).deviceUdid === deviceUdid);
}

function registrationOf({ deviceModal, publicKey, ...info }: LinkDeviceInfo) {
  return { ...info, deviceModel: deviceModal, devicePublicKey: publicKey };
}

/** Links the device that shows `scanned`. How it goes is told on `EListners`. */
export function linkDevice(scanned: string): Pairing {
  const account = requireCurrentUser();
  const code = readCode(scanned);
  const listeners = new Set<() => void>();
  let breakOff: (error: Error) => void = () => {};
  let introduction: ReturnType<typeof setTimeout> | undefined;
  let linkingDevice: LinkDeviceInfo | undefined;
  let registration: Registration | undefined;
  let reading: ReturnType<typeof readAccount> | undefined;

  async function register(info: LinkDeviceInfo): Promise<void> {
    // Else the device would keep the old pair, for which nobody seals any more.
    await resumeKeyChange();
    const keys = await cryptoService.getUserKeys();
    await secrets.devicePrivateKey.of(account).save(keys);
    await dbService.addOrUpdateUserDevice(describeDevice(keys.publicKey, true), account);
    await removal;
    if (currentUserNumber() !== account) throw new ExpectedError("The account has changed");
    if (pairing.hasEnded) return;

    // This link may end ahead of the answer.
    linkingDevice = info;
    const asked = apiService.addNewDevice(registrationOf(info));
    registration = asked;
    const reply = await asked;
    const isRefused = reply.status === "error" || reply.data === "device-limit";
    if (isRefused) linkingDevice = undefined;
    if (reply.data === "device-limit") throw new LinkError("device_limit");
    if (reply.status === "error") throw new RefusalError(reply.data);
  }

  async function noteDown(info: LinkDeviceInfo): Promise<void> {
    const now = String(getAccurateTime());
    await dbService.addOrUpdateUserDevice(
      {
        ...info,
        isPrimary: false,
        sharedSecretKey: await generateSharedSecretKey(info.publicKey),
        dateAdded: now,
        dateUpdated: now,
        loginTime: now,
      },
      account,
    );
  }

  async function deviceInfoReceived(info: LinkDeviceInfo): Promise<void> {
    await register(info);
    if (pairing.hasEnded) return;
    await noteDown(info);
    // From now on the server keeps for the new device whatever comes.
    reading = readAccount(account);
    reading.catch(() => {});
    await pairing.relayed;
    if (pairing.hasEnded) return;
    const offer = await pairing.connect({ opensChannel: true }).createOffer({ isRestart: true });
    await pairing.tell("offer", { offer, userNumber: account });
  }

  async function onSignal(eventName: string, signal: Signal): Promise<void> {
    const info = eventName === "deviceInfo" && checked(deviceInfoShape, signal);
    const { answer } = (eventName === "answer" && checked(answerShape, signal)) || {};
    pairing.heard();
    if (info) {
      clearTimeout(introduction);
      introduction = setTimeout(
        () => deviceInfoReceived(info).catch((error) => pairing.fail(error)),
        LAST_WORD_MS,
      );
    }
    if (answer) {
      if (!isProvenBy(answer.sdp, code)) throw new Error("Another device has answered");
      await pairing.link?.receive(answer);
    }
  }

  async function onOpen(): Promise<void> {
    const { link } = pairing;
    const ended = new Promise<never>((_, reject) => {
      breakOff = reject;
    });
    ended.catch(() => {});
    await delay(BEFORE_SENDING_MS);
    if (!link || !reading || pairing.hasEnded) return;
    const outlet = {
      link,
      ended,
      onSent: () => pairing.heard(WORKING_MS),
      onSendMore(listener: () => void) {
        listeners.add(listener);
        return () => void listeners.delete(listener);
      },
    };
    await sendAccount(outlet, account, reading);
  }

  function onText(text: string): void {
    if (text === SEND_MORE) {
      pairing.heard(WORKING_MS);
      for (const listener of [...listeners]) listener();
      return;
    }
    const verdict = checked(verdictShape, parseJson(text));
    if (verdict?.type === "End") throw new LinkError("sync_failed", "The other device gave up");
    if (verdict?.type !== "completed") return;
    const linked = linkingDevice;
    linkingDevice = undefined;
    pairing.end();
    if (linked) inBackground("Telling the devices of a new one", emitnewDeviceAdded(linked));
    emitLocalEvent(EListners.dataTransferCompleted, { transferCompleted: true });
  }

  function undo(): void {
    clearTimeout(introduction);
    stopWatching();
    breakOff(new ExpectedError("The link has ended"));
    if (linkingDevice && registration)
      rollbackDeviceRegistration(account, linkingDevice.deviceUdid, registration);
    linkingDevice = undefined;
  }

  const pairing = beginPairing({
    async onConnect() {
      pairing.peerId = code.socketId;
      pairing.heard();
      await pairing.tell(DEVICE_SCANNED, { userNumber: account }).catch((error: unknown) => {
        throw error instanceof LinkError ? new LinkError("wrong_code") : error;
      });
    },
    onSignal,
    onOpen,
    onText,
    onEnd: undo,
  });
  const giveUp = (reason: string) => pairing.fail(new ExpectedError(reason));
  const stopWatching = allOf(
    // A phone that is signed out, also from afar, sends nothing more of the account.
    ownRecord.subscribe(() => {
      if (currentUserNumber() !== account) giveUp("The account has changed");
    }),
    // Nor does one whose owner has changed elsewhere the PIN with which somebody has begun this.
    subscribeTo(EListners.UPDATE_SYNCED_DEVICE, async ({ deviceUdid }) => {
      const isMeant = deviceUdid === linkingDevice?.deviceUdid;
      if (isMeant && !(await isRegistered(account, deviceUdid))) giveUp("The device was unlinked");
    }),
  );
  // The wait for the server has a limit, too.
  pairing.heard();
  return pairing;
}

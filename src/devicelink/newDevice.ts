/** The side that shows a code, and is given the account of the phone that reads it. */
import * as z from "zod/mini";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { isInCall } from "@/core/state/calls";
import { device, type KeyPair, type LinkIdentity } from "@/device";
import { cryptoService } from "@/transport";
import { deviceHandle } from "@/wire/digest";
import { DEVICE_SCANNED } from "@/wire/socket/linking";
import { checked, userNumberShape } from "@/wire/socket/shapes";
import { codeFrom } from "./code";
import { describeDevice } from "./deviceInfo";
import { beginPairing, LinkError, type Pairing, type Signal, WORKING_MS } from "./pairing";
import { createIntake } from "./receive";
import { SEND_MORE } from "./transfer";

/** The phone hangs up as soon as it has heard that all is stored. */
const FAREWELL_MS = 10_000;

/** The account that comes takes the place of the one that is in the call. */
function refuseInCall(): void {
  if (isInCall()) throw new LinkError("in_call");
}

const offerShape = z.object({
  offer: z.object({ type: z.literal("offer"), sdp: z.string() }),
  userNumber: userNumberShape,
});

/**
 * Waits for a phone to read the code that `onCode` is given, again whenever it changes, and empty while
 * there is none. The result ends the wait, unless the account has come already.
 */
export function awaitLink(onCode: (code: string) => void): () => void {
  let intake: ReturnType<typeof createIntake> | undefined;
  let identity: LinkIdentity | undefined;
  let linkKeys: KeyPair | undefined;
  let isAdopting = false;
  let stopNext = () => {};

  async function introduce(pairing: Pairing, phoneId: string): Promise<void> {
    pairing.peerId = phoneId;
    refuseInCall();
    emitLocalEvent(EListners.syncProgress, { completed: 0, total: 0 });
    pairing.heard();
    linkKeys = await cryptoService.getUserKeys();
    const { deviceUdid: id, ...description } = describeDevice(linkKeys.publicKey, false);
    // Whoever has found this device can play the phone.
    await pairing.tell("deviceInfo", { ...description, deviceUdid: await deviceHandle(id) });
  }

  async function answerTo(signal: Signal): Promise<void> {
    const offered = checked(offerShape, signal);
    if (!offered || !identity) return;
    intake = createIntake(offered.userNumber);
    const link = pairing.connect({ opensChannel: false, identity });
    const answer = await link.receive(offered.offer);
    await pairing.tell("answer", { answer });
  }

  async function adopt(): Promise<void> {
    if (!linkKeys || !intake) return;
    refuseInCall();
    const adopted = intake;
    // The phone may hang up meanwhile. If it gives the link up, the server says so.
    intake = undefined;
    isAdopting = true;
    pairing.letGo();
    await adopted.adopt(linkKeys).catch((error: unknown) => {
      adopted.discard();
      throw error;
    });
    pairing.link?.send(JSON.stringify({ type: "completed" }));
    emitLocalEvent(EListners.dataTransferCompleted, { transferCompleted: true });
    setTimeout(pairing.end, FAREWELL_MS);
  }

  const pairing = beginPairing({
    async onConnect(ownId) {
      identity ??= await device.deviceLinks.createIdentity();
      onCode(codeFrom(ownId, identity.fingerprint));
    },
    onSignal(eventName, signal) {
      if (eventName === DEVICE_SCANNED && !pairing.peerId) return introduce(pairing, signal.from);
      return eventName === "offer" && !pairing.link && answerTo(signal);
    },
    onOpen: () => pairing.heard(WORKING_MS),
    onText(text) {
      pairing.heard(WORKING_MS);
      const next = intake?.take(text);
      if (next === "more") pairing.link?.send(SEND_MORE);
      if (next === "cancelled") throw new LinkError("sync_failed", "The phone has cancelled");
      return next === "completed" && adopt();
    },
    onEnd: () => intake?.discard(),
    onIdleDrop() {
      onCode("");
      stopNext = awaitLink(onCode);
    },
  });

  return () => {
    stopNext();
    if (!isAdopting) pairing.end();
  };
}

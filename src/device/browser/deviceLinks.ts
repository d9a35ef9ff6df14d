/*
 * Links two devices by a data channel that carries text. One side opens the channel and the other
 * adopts the one that arrives, after which both are handled alike. Every ending goes through
 * `end`, and `lose` adds the report to `onLost` when the caller didn't ask for it. A sender can
 * keep its backlog small by awaiting `drained` between calls of `send`.
 */
import type { DeviceLinks, LinkIdentity } from "../types";
import { negotiate } from "./calls/negotiation";
import { keepAwake } from "./phone/keepAwake";

const LITTLE = 256 * 1024;
/** A killed device says nothing, and neither does one that is only out of reach for a moment. */
const GONE_AFTER_MS = 30_000;

/**
 * Keeps the certificate out of the identity that callers hold, and lets it go together with that
 * object.
 */
const certificates = new WeakMap<LinkIdentity, RTCCertificate>();

async function createIdentity(): Promise<LinkIdentity> {
  const algorithm = { name: "ECDSA", namedCurve: "P-256" };
  const certificate = await RTCPeerConnection.generateCertificate(algorithm);
  const prints = certificate.getFingerprints();
  const { value = "" } = prints.find((print) => print.algorithm === "sha-256") ?? {};
  const identity = { fingerprint: value };
  certificates.set(identity, certificate);
  return identity;
}

export const deviceLinks: DeviceLinks = {
  createIdentity,
  keepAwake,

  connect(configuration, { opensChannel, identity }, { onCandidate, onOpen, onText, onLost }) {
    // An identity that wasn't made here has no entry, and the browser then makes a certificate of
    // its own.
    const certificate = identity && certificates.get(identity);
    const connection = new RTCPeerConnection({
      ...configuration,
      ...(certificate && { certificates: [certificate] }),
    });
    let channel: RTCDataChannel | undefined;
    let hasEnded = false;
    let absence: ReturnType<typeof setTimeout> | undefined;

    function end(): void {
      // Set before anything is closed, so that the events which closing causes aren't reported as
      // a loss.
      hasEnded = true;
      channel?.close();
      connection.close();
      // Wakes whoever awaits `drained`, as a closed channel may never send this event itself.
      channel?.dispatchEvent(new Event("bufferedamountlow"));
    }
    function lose(reason: string): void {
      if (hasEnded) return;
      end();
      onLost(reason);
    }
    function adopt(opened: RTCDataChannel): void {
      channel = opened;
      opened.bufferedAmountLowThreshold = LITTLE;
      opened.onopen = onOpen;
      opened.onmessage = ({ data }) => !hasEnded && typeof data === "string" && onText(data);
      opened.onclose = () => lose("the channel was closed");
      opened.onerror = () => lose("the channel broke");
    }

    connection.oniceconnectionstatechange = () => {
      const state = connection.iceConnectionState;
      const giveUp = () => lose("the line is dead");
      // Any change of state ends the wait: a line that is back after 10 seconds isn't given up,
      // while one that stays "disconnected" is lost after 30.
      clearTimeout(absence);
      if (state === "failed") giveUp();
      if (state === "disconnected") absence = setTimeout(giveUp, GONE_AFTER_MS);
    };
    if (opensChannel) adopt(connection.createDataChannel("tranferData", { protocol: "json" }));
    else connection.ondatachannel = (event) => adopt(event.channel);

    return {
      ...negotiate(connection, onCandidate),
      isOpen: () => !hasEnded && channel?.readyState === "open",
      bytesWaiting: () => channel?.bufferedAmount ?? 0,
      drained: () =>
        new Promise((resolve) => {
          // With 262,144 bytes or fewer waiting it resolves at once, because the event marks the
          // fall to that amount and wouldn't come for a channel already below it.
          if (hasEnded || !channel || channel.bufferedAmount <= LITTLE) resolve();
          else channel.addEventListener("bufferedamountlow", () => resolve(), { once: true });
        }),
      send(text) {
        if (hasEnded || channel?.readyState !== "open") return false;
        channel.send(text);
        return true;
      },
      close: end,
    };
  },
};

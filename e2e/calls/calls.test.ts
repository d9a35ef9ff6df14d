/*
 * Puts two phones in calls with each other and checks that sound and pictures really flow, by the
 * pitch each hears and the count of frames it decodes. `ring` dials and answers, `expectTalk`
 * waits for the media, and `call` does one after the other. `relayOnWire` places a UDP forwarder
 * in front of a relay, so that a test can drop packets by size or by the port they come from.
 * Limits on routes or packets are set before ringing, so that they hold while the call is set up.
 */
import { createSocket, type RemoteInfo, type Socket } from "node:dgram";
import { once } from "node:events";
import { startBuiltInRelay } from "@server/relay/builtIn";
import { expect, onTestFinished, test } from "vitest";
import { BLANK_PATH, type Phone } from "../harness";
import { ADAS_PITCH, BENS_PITCH, callsOn, openCallers } from "../steps/calls";

const HERE = "127.0.0.1";
/** The analyser's step is 6 Hz, and a codec bends a tone a little. */
const near = (pitch: number) => (heard: number) => Math.abs(heard - pitch) < 20;

/**
 * Returns a polling assertion, so the matcher put on it must be awaited; it asks the phone again
 * until the phase fits or time runs out.
 */
const phaseOf = (phone: Phone) => expect.poll(async () => (await callsOn(phone).call()).phase);
const pitchOn = (phone: Phone) => expect.poll(() => callsOn(phone).heardPitch());

type Pair = Awaited<ReturnType<typeof openCallers>>;

/** Each hears the other's pitch, and sees pictures. */
async function expectTalk({ ada, ben }: Pair): Promise<void> {
  for (const phone of [ada, ben]) await phaseOf(phone).toBe("connected");
  await pitchOn(ada).toSatisfy(near(BENS_PITCH));
  await pitchOn(ben).toSatisfy(near(ADAS_PITCH));
  for (const phone of [ada, ben]) {
    // Only growth counts: if 120 frames were decoded before, 121 are needed, so pictures from
    // before a break prove nothing.
    const before = await callsOn(phone).decodedFrames();
    await expect.poll(() => callsOn(phone).decodedFrames()).toBeGreaterThan(before);
  }
}

/**
 * Doesn't wait for a connection, so it also serves a call that can't get through.
 */
async function ring({ ada, ben, bens }: Pair): Promise<void> {
  await callsOn(ada).dial(bens, false);
  await phaseOf(ben).toBe("incoming");
  await callsOn(ben).answer();
}

async function call(pair: Pair): Promise<void> {
  await ring(pair);
  await expectTalk(pair);
}

/** The screens leave an ended call by themselves. */
async function expectEnd(phones: Phone[]): Promise<void> {
  // `undefined` passes too, because a poll may come after the screen has already dropped the ended
  // call.
  for (const phone of phones) await phaseOf(phone).toBeOneOf(["ended", undefined]);
}

test.each(["device", "script"])(
  "a call of the %s is heard and seen, relayed and direct",
  async (path) => {
    const pair = await openCallers({ calls: { isServiceOn: path === "device" } });
    const phones = [pair.ada, pair.ben];
    for (const phone of phones) await callsOn(phone).allowOnly("relay");
    await call(pair);
    expect(await callsOn(pair.ada).call()).toMatchObject({ path });
    for (const phone of phones) expect(await callsOn(phone).wayOut()).toBe("relay");
    await callsOn(pair.ada).unplugMicrophone();
    await pitchOn(pair.ben).toSatisfy(near(ADAS_PITCH));
    await callsOn(pair.ada).switchCameraTwice();
    await callsOn(pair.ada).setMuted(true);
    await pitchOn(pair.ben).toBe(0);
    await callsOn(pair.ben).hangUp();
    await expectEnd(phones);
    for (const phone of phones) expect(await callsOn(phone).liveTracks()).toBe(0);
    const length = expect.objectContaining({ hours: 0, secs: expect.any(Number) });
    for (const phone of phones) {
      // Read before the second call, since each list must hold exactly one item.
      await expect.poll(() => callsOn(phone).callLog()).toEqual([["completed"], [length]]);
    }

    for (const phone of phones) await callsOn(phone).allowOnly("host");
    await call(pair);
    if (path === "script") return;
    // Ada's phone says last that it closes, so that nobody waits for its line to come back.
    await pair.ada.open(BLANK_PATH);
    await expectEnd([pair.ben]);
    expect(await callsOn(pair.ben).call()).toMatchObject({ end: "finished" });
  },
);

/** Enough to find each other, and too little to agree on a key. */
const NARROW_BYTES = 400;

/** A relay on a wire that lets only packets of some size through. */
async function relayOnWire(secret: string) {
  const relay = await startBuiltInRelay({ address: HERE, port: 0, secret, onError() {} });
  const front = createSocket("udp4").bind(0, HERE);
  await once(front, "listening");
  // One socket for each phone port, so the relay sees the phones as separate senders and every
  // answer finds its way back to the right port.
  const behind = new Map<number, Socket>();
  const left = new Set<number>();
  let limit = Number.POSITIVE_INFINITY;
  front.on("message", (packet: Buffer, { port }: RemoteInfo) => {
    // The limit is inclusive and holds both ways: at 400, a packet of 400 bytes passes and one of
    // 401 is dropped without a word.
    if (packet.length > limit || left.has(port)) return;
    const wire = behind.get(port) ?? createSocket("udp4");
    // The listener is added once per socket; adding it for every packet would send each answer
    // back several times.
    if (!behind.has(port)) {
      behind.set(port, wire);
      wire.on("message", (answer) => {
        if (answer.length <= limit && !left.has(port)) front.send(answer, port, HERE);
      });
    }
    wire.send(packet, relay.port, HERE);
  });
  // The map is read when the test ends, so sockets opened during the test are closed as well.
  onTestFinished(async () => {
    for (const socket of [front, ...behind.values()]) socket.close();
    await relay.stop();
  });
  return {
    urls: [`turn:${HERE}:${front.address().port}?transport=udp`],
    letThrough: (bytes = Number.POSITIVE_INFINITY) => {
      limit = bytes;
    },
    /** As a change of networks does: nothing arrives any more where the phones have been until now. */
    changeNetworks() {
      // Marks only the ports seen so far, and for good. A phone that sends from a new port gets a
      // new socket and passes.
      for (const port of behind.keys()) left.add(port);
    },
  };
}

test("a line that is too slow is named, and a call outlives a lost socket and line, but not a phone that is killed", async () => {
  const secret = "a secret";
  const { urls, letThrough } = await relayOnWire(secret);
  const pair = await openCallers({ calls: { isRelayOnly: true, outsideRelay: { urls, secret } } });
  const phones = [pair.ada, pair.ben];
  letThrough(NARROW_BYTES);
  await ring(pair);
  for (const { page } of phones) {
    const notice = page.getByTestId("modal_SlowInternetModal");
    await notice.getByText("The connection is too slow").waitFor({ timeout: 90_000 });
    await notice.getByRole("button", { name: "Close" }).click();
  }
  letThrough();
  await call(pair);

  pair.ada.expectNetworkErrors();
  pair.ada.line.cut();
  await expectTalk(pair);
  // Until here the call went on with Ada's line cut; stopping the packets as well is what makes
  // both phones reconnect.
  letThrough(0);
  for (const phone of phones) await phaseOf(phone).toBe("reconnecting");
  letThrough();
  pair.ada.line.restore();
  await expectTalk(pair);

  await pair.ada.kill();
  // The other phone might as well be in a tunnel, so giving up takes a while.
  const phase = async () => (await callsOn(pair.ben).call()).phase;
  await expect.poll(phase, { timeout: 90_000 }).toBeOneOf(["ended", undefined]);
  expect(await callsOn(pair.ben).liveTracks()).toBe(0);
});

test.each(["device", "script"])(
  "a call of the %s goes on when the phones change networks, and the callee's socket is gone for a while",
  async (path) => {
    const secret = "a secret";
    const { urls, changeNetworks } = await relayOnWire(secret);
    const isServiceOn = path === "device";
    const outsideRelay = { urls, secret };
    const pair = await openCallers({ calls: { isServiceOn, isRelayOnly: true, outsideRelay } });
    await call(pair);
    pair.ben.expectNetworkErrors();
    pair.ben.line.cut();
    changeNetworks();
    // Both must be seen reconnecting before the line returns, or `expectTalk` could pass on the
    // connection from before the change.
    for (const phone of [pair.ada, pair.ben]) await phaseOf(phone).toBe("reconnecting");
    pair.ben.line.restore();
    await expectTalk(pair);
  },
);

import { createSocket, type RemoteInfo, type Socket } from "node:dgram";
import { once } from "node:events";
import { startBuiltInRelay } from "@server/relay/builtIn";
import { readSettings } from "@server/settings";
import { expect, onTestFinished, test } from "vitest";
import { BLANK_PATH, openWorld, type Phone } from "./harness";
import { register } from "./steps/accounts";
import { addFriend } from "./steps/friends";

const HERE = "127.0.0.1";
const ADAS_PITCH = 440;
const BENS_PITCH = 1000;
/** The analyser's step is 6 Hz, and a codec bends a tone a little. */
const near = (pitch: number) => (heard: number) => Math.abs(heard - pitch) < 20;

const probeOf = (phone: Phone) => phone.probe<typeof import("./probes/calls.probe")>();
const phaseOf = (phone: Phone) => expect.poll(async () => (await probeOf(phone).call()).phase);
const pitchOn = (phone: Phone) => expect.poll(() => probeOf(phone).heardPitch());

interface Pair {
  ada: Phone;
  ben: Phone;
  bens: string;
}

async function callingPair(settings: Partial<ReturnType<typeof readSettings>["calls"]>) {
  const world = await openWorld({
    probe: new URL("./probes/calls.probe.ts", import.meta.url),
    settings: { calls: { ...readSettings({}).calls, ...settings } },
  });
  const [ada, ben] = await Promise.all([
    world.phone("phone-a", { tone: ADAS_PITCH }),
    world.phone("phone-b", { tone: BENS_PITCH }),
  ]);
  const [adas, bens] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
  await Promise.all([
    addFriend(ada, { name: "Ben", number: bens }),
    addFriend(ben, { name: "Ada", number: adas }, { askBack: false }),
  ]);
  for (const phone of [ada, ben]) await probeOf(phone).watchConnections();
  return { ada, ben, bens };
}

/** Each hears the other's pitch, and sees pictures. */
async function expectTalk({ ada, ben }: Pair): Promise<void> {
  for (const phone of [ada, ben]) await phaseOf(phone).toBe("connected");
  await pitchOn(ada).toSatisfy(near(BENS_PITCH));
  await pitchOn(ben).toSatisfy(near(ADAS_PITCH));
  for (const phone of [ada, ben]) {
    const before = await probeOf(phone).decodedFrames();
    await expect.poll(() => probeOf(phone).decodedFrames()).toBeGreaterThan(before);
  }
}

async function ring({ ada, ben, bens }: Pair): Promise<void> {
  await probeOf(ada).dial(bens, false);
  await phaseOf(ben).toBe("incoming");
  await probeOf(ben).answer();
}

async function call(pair: Pair): Promise<void> {
  await ring(pair);
  await expectTalk(pair);
}

/** The screens leave an ended call by themselves. */
async function expectEnd(phones: Phone[]): Promise<void> {
  for (const phone of phones) await phaseOf(phone).toBeOneOf(["ended", undefined]);
}

test.each(["device", "script"])(
  "a call of the %s is heard and seen, relayed and direct",
  async (path) => {
    const pair = await callingPair({ isServiceOn: path === "device" });
    const phones = [pair.ada, pair.ben];
    for (const phone of phones) await probeOf(phone).allowOnly("relay");
    await call(pair);
    expect(await probeOf(pair.ada).call()).toMatchObject({ path });
    for (const phone of phones) expect(await probeOf(phone).wayOut()).toBe("relay");
    await probeOf(pair.ada).unplugMicrophone();
    await pitchOn(pair.ben).toSatisfy(near(ADAS_PITCH));
    await probeOf(pair.ada).setMuted(true);
    await pitchOn(pair.ben).toBe(0);
    await probeOf(pair.ben).hangUp();
    await expectEnd(phones);
    const length = expect.objectContaining({ hours: 0, secs: expect.any(Number) });
    for (const phone of phones) {
      await expect.poll(() => probeOf(phone).callLog()).toEqual([["completed"], [length]]);
    }

    for (const phone of phones) await probeOf(phone).allowOnly("host");
    await call(pair);
    if (path === "script") return;
    // Its last word is that it closes, so that nobody waits for a line to come back.
    await pair.ada.open(BLANK_PATH);
    await expectEnd([pair.ben]);
    expect(await probeOf(pair.ben).call()).toMatchObject({ end: "finished" });
  },
);

/** Enough to find each other, and too little to agree on a key. */
const NARROW_BYTES = 400;

/** A relay on a wire that lets only packets of some size through. */
async function relayOnWire(secret: string) {
  const relay = await startBuiltInRelay({ address: HERE, port: 0, secret, onError() {} });
  const front = createSocket("udp4").bind(0, HERE);
  await once(front, "listening");
  const behind = new Map<number, Socket>();
  let limit = Number.POSITIVE_INFINITY;
  front.on("message", (packet: Buffer, { port }: RemoteInfo) => {
    if (packet.length > limit) return;
    const wire = behind.get(port) ?? createSocket("udp4");
    if (!behind.has(port)) {
      behind.set(port, wire);
      wire.on("message", (answer) => answer.length > limit || front.send(answer, port, HERE));
    }
    wire.send(packet, relay.port, HERE);
  });
  onTestFinished(async () => {
    for (const socket of [front, ...behind.values()]) socket.close();
    await relay.stop();
  });
  return {
    urls: [`turn:${HERE}:${front.address().port}?transport=udp`],
    letThrough: (bytes = Number.POSITIVE_INFINITY) => {
      limit = bytes;
    },
  };
}

test("a line that is too slow is named, and a call outlives a lost socket and line, but not a phone that is killed", async () => {
  const secret = "a secret";
  const { urls, letThrough } = await relayOnWire(secret);
  const pair = await callingPair({ isRelayOnly: true, outsideRelay: { urls, secret } });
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
  letThrough(0);
  for (const phone of phones) await phaseOf(phone).toBe("reconnecting");
  letThrough();
  pair.ada.line.restore();
  await expectTalk(pair);

  await pair.ada.kill();
  // It might as well be in a tunnel, so that takes a while.
  const phase = async () => (await probeOf(pair.ben).call()).phase;
  await expect.poll(phase, { timeout: 90_000 }).toBeOneOf(["ended", undefined]);
  expect(await probeOf(pair.ben).liveTracks()).toBe(0);
});

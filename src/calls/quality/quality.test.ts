/*
 * Checks sampling, verdicts and speed with made-up statistics and made-up time, so no test waits
 * for a clock. Most cases change a few fields of a calm sample or of calm surroundings. Longer
 * stories are played by `watch`, which carries the verdict from tick to tick and can go on from
 * where an earlier run stopped.
 */
import { expect, test } from "vitest";
import type { StatsEntry } from "@/device";
import { NO_COUNTERS, type Sample, takeSample } from "./sample";
import { callSpeed, measureSpeed } from "./speed";
import {
  addSample,
  isDegraded,
  judge,
  NO_VERDICT,
  type Surroundings,
  serverVerdict,
} from "./verdict";

const CALM: Sample = {
  received: 100,
  lost: 0,
  sent: 100,
  lostOfSent: 0,
  jitterIn: 0,
  jitterOut: 0,
  roundTrip: 0.1,
};
const AROUND: Surroundings = {
  now: 0,
  isAudioOnly: true,
  network: "ok",
  server: "unknown",
  peerReport: null,
  canReport: true,
};

test("a sample holds what has passed since the last, and the round trip of the pair in use", () => {
  // P1 would give a round trip of 9, but the transport names P2. Some numbers come as text, and
  // the lost count of -1 must be read as 0.
  const stats = (packets: number, lost: number): StatsEntry[] => [
    { id: "T", type: "transport", selectedCandidatePairId: "P2" },
    { id: "P1", type: "candidate-pair", state: "succeeded", currentRoundTripTime: 9 },
    { id: "P2", type: "candidate-pair", state: "succeeded", currentRoundTripTime: "0.2" },
    {
      id: "A",
      type: "inbound-rtp",
      kind: "audio",
      packetsReceived: packets,
      packetsLost: lost,
      jitter: 0.01,
    },
    { id: "V", type: "inbound-rtp", kind: "video", packetsReceived: packets, packetsLost: 50 },
    { id: "O", type: "outbound-rtp", mediaType: "audio", packetsSent: String(packets) },
    { id: "R", type: "remote-inbound-rtp", kind: "audio", packetsLost: -1, jitter: 0.02 },
  ];
  const audioOnly = { localVideo: false, remoteVideo: false };
  const first = takeSample(stats(100, 0), NO_COUNTERS, audioOnly);
  // With no earlier totals each id is new, so 100 packets count as no growth.
  expect(first.sample).toMatchObject({ received: 0, sent: 0, roundTrip: 0.2 });
  // Received grows by 150 - 100 = 50 and lost by 4 - 0 = 4. The 50 lost video packets stay out
  // because the picture is off.
  const { sample } = takeSample(stats(150, 4), first.counters, audioOnly);
  expect(sample).toEqual({
    received: 50,
    lost: 4,
    sent: 50,
    lostOfSent: 0,
    jitterIn: 0.01,
    jitterOut: 0.02,
    roundTrip: 0.2,
  });
});

// A loss must exceed 0.08 with sound alone and 0.05 with a picture, so exactly 5 of 100 passes
// both. With only 10 packets in and none out, below the 60 needed, even a round trip of 5 s is
// ignored.
test.each<[what: string, sample: Partial<Sample>, withSound: boolean, withPicture: boolean]>([
  ["5 of 100 lost", { received: 95, lost: 5 }, false, false],
  ["6 of 100 lost", { received: 94, lost: 6 }, false, true],
  ["9 of 100 lost", { received: 91, lost: 9 }, true, true],
  ["4 lost of 60 sent", { received: 0, sent: 60, lostOfSent: 4 }, false, true],
  ["3 lost of 10", { received: 7, lost: 3, sent: 0, roundTrip: 5 }, false, false],
  ["a shaking line", { jitterIn: 0.09 }, true, true],
  ["a long way", { roundTrip: 0.8 }, false, true],
])("%s", (_, sample, withSound, withPicture) => {
  expect(isDegraded([{ ...CALM, ...sample }], true)).toBe(withSound);
  expect(isDegraded([{ ...CALM, ...sample }], false)).toBe(withPicture);
});

test("the server's answers count when there are two, of the last ten seconds", () => {
  const probes = (...times: number[]) => times.map((ms, index) => ({ ms, at: 1000 * index }));
  expect(serverVerdict(probes(5000), 0, 0)).toBe("unknown");
  // The middle of the sorted times decides: 1100 is over 1000, while 200 in the next case is
  // quick.
  expect(serverVerdict(probes(100, 1100, 1200), 0, 3000)).toBe("slow");
  expect(serverVerdict(probes(100, 200, 800), 0, 3000)).toBe("fast");
  // A middle of 800 is slow only through the baseline: it is over 700 and over 3 * 50.
  expect(serverVerdict(probes(100, 800, 900), 50, 3000)).toBe("slow");
  expect(serverVerdict(probes(5000, 5000), 0, 20_000)).toBe("unknown");
});

/** Ticks of one kind, a second apart; gives what is shown and what was told to the other side. */
function watch(
  from: ReturnType<typeof judge>["verdict"],
  ticks: number,
  sample: Partial<Sample>,
  around: Partial<Surroundings>,
) {
  let verdict = from;
  let quality = { self: false, peer: false };
  const reports: boolean[] = [];
  for (let tick = 0; tick < ticks; tick++) {
    verdict = addSample(verdict, { ...CALM, ...sample });
    // Time follows the verdict's own ticks, so it runs on when a second call continues an earlier
    // verdict.
    const now = 1000 * verdict.ticks;
    const judged = judge(verdict, { ...AROUND, now, ...around });
    ({ verdict, quality } = judged);
    if (judged.report !== undefined) reports.push(judged.report);
  }
  return { verdict, quality, reports };
}

test("the own poor line is shown after five ticks, told, told again, and taken back", () => {
  const weak = { network: "weak" } as const;
  expect(watch(NO_VERDICT, 4, {}, weak).quality.self).toBe(false);
  // The flag rises at tick 5 and is told at once; at tick 10, five seconds later, it is told
  // again.
  const poor = watch(NO_VERDICT, 11, {}, weak);
  expect(poor).toMatchObject({ quality: { self: true, peer: false }, reports: [true, true] });
  expect(watch(poor.verdict, 5, {}, {})).toMatchObject({
    quality: { self: false },
    // A flag that stays up is told once more on the way.
    reports: [true, false],
  });
});

test("when all is well here, the other one is to blame until he says no, and then the way", () => {
  const bad = { jitterIn: 1 };
  // The single report, false, goes out on the first bad tick: the own side says that it is well
  // before it blames the other.
  const blamed = watch(NO_VERDICT, 5, bad, { server: "fast" });
  expect(blamed).toMatchObject({ quality: { self: false, peer: true }, reports: [false] });
  const denied = { server: "fast", peerReport: { isPoor: false, at: 0 } } as const;
  // The denial stops the blame, which falls after five ticks, while the path flag needs ten to
  // rise. So after nine nobody is marked, and after ten both are.
  expect(watch(blamed.verdict, 9, bad, denied).quality).toEqual({ self: false, peer: false });
  expect(watch(blamed.verdict, 10, bad, denied).quality).toEqual({ self: true, peer: true });
});

test("what the other side says of itself lapses", () => {
  const peerReport = { isPoor: true, at: 0 };
  // The report is from time 0 and holds up to and including 15,000 ms.
  expect(watch(NO_VERDICT, 15, {}, { peerReport }).quality.peer).toBe(true);
  expect(watch(NO_VERDICT, 16, {}, { peerReport }).quality.peer).toBe(false);
});

test("a line isn't slow because the other person has turned the camera off", () => {
  const stats = (seconds: number): StatsEntry[] =>
    Object.entries({ video: 1, audio: 40 }).map(([kind, kilobits]) => ({
      id: kind,
      type: "inbound-rtp",
      kind,
      timestamp: 1000 * seconds,
      bytesReceived: (1000 * kilobits * seconds) / 8,
    }));
  // The own side still sends a picture, the other doesn't. So audio is measured, at 8 * 5000 /
  // 1000 = 40 kbit/s against 15; the picture's 1 kbit/s would look slow against 100.
  const own = { isAudio: false, isCameraOff: false, isMuted: false };
  const participants = [{ isCameraOff: true, isMuted: false }] as const;
  measureSpeed({ ...own, participants }, stats(2), stats(1));
  expect(callSpeed.get().other).toMatchObject({ bitrate: 40, isSlow: false });
});

/** Whose connection is poor, judged once a second. Plain data in and out; `monitor.ts` stands around it. */
import type { Sample } from "./sample";

const WARM_UP_TICKS = 4;
const WINDOW_TICKS = 5;
const LOWERS_AFTER = 5;
const LEAST_PACKETS = 60;
const LEAST_LOST = 4;
const JITTER_LIMIT = 0.08;
const LIMITS = {
  audio: { loss: 0.08, roundTrip: 1 },
  video: { loss: 0.05, roundTrip: 0.7 },
};
const REPORT_LIVES_MS = 15_000;
const REPEATS_REPORT_MS = 5000;
const PROBE_LIVES_MS = 10_000;
const SLOW_PROBE_MS = 1000;
const SLOW_AGAINST_BASELINE_MS = 700;

/** What the phone says of its own network. */
export type NetworkClass = "ok" | "moderate" | "weak";

/** A flag that needs a run of ticks to change. */
interface Flag {
  isUp: boolean;
  /** Ticks in a row that speak against its state. */
  run: number;
}

const DOWN: Flag = { isUp: false, run: 0 };

function follow({ isUp, run }: Flag, holds: boolean, raisesAfter: number): Flag {
  if (holds === isUp) return { isUp, run: 0 };
  const needed = isUp ? LOWERS_AFTER : raisesAfter;
  return run + 1 >= needed ? { isUp: !isUp, run: 0 } : { isUp, run: run + 1 };
}

export interface PeerReport {
  isPoor: boolean;
  at: number;
}

export interface Verdict {
  ticks: number;
  window: readonly Sample[];
  self: Flag;
  /** The other side, as far as one can tell without its word. */
  peer: Flag;
  /** The way between the two. */
  path: Flag;
  reported: { isPoor: boolean; at: number } | null;
}

export const NO_VERDICT: Verdict = {
  ticks: 0,
  window: [],
  self: DOWN,
  peer: DOWN,
  path: DOWN,
  reported: null,
};

export interface Surroundings {
  now: number;
  isAudioOnly: boolean;
  network: NetworkClass;
  server: "unknown" | "fast" | "slow";
  /** What the other side has said last; null before it has said anything. */
  peerReport: PeerReport | null;
  /** Whether there is somebody to tell, and a line. */
  canReport: boolean;
}

const sum = (window: readonly Sample[], field: keyof Sample) =>
  window.reduce((total, sample) => total + sample[field], 0);

export function isDegraded(window: readonly Sample[], isAudioOnly: boolean): boolean {
  const limits = LIMITS[isAudioOnly ? "audio" : "video"];
  const [received, lost] = [sum(window, "received"), sum(window, "lost")];
  const [sent, lostOfSent] = [sum(window, "sent"), sum(window, "lostOfSent")];
  const hears = received + lost >= LEAST_PACKETS;
  const speaks = sent >= LEAST_PACKETS;
  const { jitterIn = 0, jitterOut = 0, roundTrip = 0 } = window.at(-1) ?? {};
  return (
    (hears && lost >= LEAST_LOST && lost / (received + lost) > limits.loss) ||
    (speaks && lostOfSent >= LEAST_LOST && Math.min(1, lostOfSent / sent) > limits.loss) ||
    (speaks && jitterOut > JITTER_LIMIT) ||
    (hears && jitterIn > JITTER_LIMIT) ||
    ((hears || speaks) && roundTrip > limits.roundTrip)
  );
}

export interface Probe {
  /** When it finished, or now if it is still on its way. */
  at: number;
  /** Infinite for one that failed. */
  ms: number;
}

/** How fast our own server answers, which tells a poor own line from a poor other one. */
export function serverVerdict(
  probes: readonly Probe[],
  baseline: number,
  now: number,
): Surroundings["server"] {
  const times = probes
    .filter(({ at }) => now - at <= PROBE_LIVES_MS)
    .map(({ ms }) => ms)
    .sort((one, other) => one - other);
  const middle = times[Math.floor(times.length / 2)];
  if (times.length < 2 || middle === undefined) return "unknown";
  const isSlow =
    middle > SLOW_PROBE_MS ||
    (baseline > 0 && middle > SLOW_AGAINST_BASELINE_MS && middle > 3 * baseline);
  return isSlow ? "slow" : "fast";
}

export interface Judgement {
  verdict: Verdict;
  quality: { self: boolean; peer: boolean };
  isDegraded: boolean;
  /** What the other side is to be told, if anything. */
  report?: boolean;
}

export function isWarm({ ticks }: Verdict): boolean {
  return ticks > WARM_UP_TICKS;
}

export function addSample(verdict: Verdict, sample: Sample): Verdict {
  const window = [...verdict.window, sample].slice(-WINDOW_TICKS);
  return { ...verdict, window, ticks: verdict.ticks + 1 };
}

export function judge(before: Verdict, around: Surroundings): Judgement {
  const { now, network, server, peerReport, canReport } = around;
  const degraded = isDegraded(before.window, around.isAudioOnly);
  const isSelf = network === "weak" || (degraded && (network === "moderate" || server === "slow"));
  const self = follow(before.self, isSelf, 5);

  const looksFine = degraded && !isSelf && server === "fast";
  const { reported } = before;
  const isNews =
    reported === null
      ? self.isUp || looksFine
      : reported.isPoor !== self.isUp || (self.isUp && now - reported.at >= REPEATS_REPORT_MS);
  const reports = canReport && isNews;

  const peerIsPoor = peerReport?.isPoor === true && now - peerReport.at <= REPORT_LIVES_MS;
  const isPeer = looksFine && peerReport === null;
  const peer = follow(before.peer, isPeer, 5);
  const path = follow(before.path, degraded && !isSelf && !peerIsPoor && !isPeer, 10);
  return {
    isDegraded: degraded,
    quality: {
      self: self.isUp || path.isUp,
      peer: peerIsPoor || peer.isUp || path.isUp,
    },
    verdict: {
      ...before,
      self,
      peer,
      path,
      reported: reports ? { isPoor: self.isUp, at: now } : reported,
    },
    ...(reports && { report: self.isUp }),
  };
}

import type { StatsEntry } from "@/device";

/** Totals so far, by the statistics' own ids. */
export interface Counters {
  inbound: ReadonlyMap<string, { received: number; lost: number }>;
  sent: ReadonlyMap<string, number>;
  lostOfSent: ReadonlyMap<string, number>;
}

export const NO_COUNTERS: Counters = {
  inbound: new Map(),
  sent: new Map(),
  lostOfSent: new Map(),
};

/** What has passed since the last look, and how the line is now. Times are in seconds. */
export interface Sample {
  received: number;
  lost: number;
  sent: number;
  lostOfSent: number;
  jitterIn: number;
  jitterOut: number;
  roundTrip: number;
}

const countOf = (value: unknown) => Math.max(0, Math.trunc(Number(value)) || 0);
const secondsOf = (value: unknown) => Number(value) || 0;

/** The growth of a total; none while it is new, or after it began anew. */
const growth = (now: number, before: number | undefined) =>
  before === undefined || now < before ? 0 : now - before;

const waysIn = (entries: readonly StatsEntry[]) =>
  entries.filter((it) => it.type === "candidate-pair" && it.state === "succeeded");

/** The way between the phones that is in use. Others may have been tried with success. */
export function chosenWay(entries: readonly StatsEntry[]): StatsEntry | undefined {
  const chosen = entries.findLast((it) => it.type === "transport" && it.selectedCandidatePairId);
  return waysIn(entries).find(({ id, nominated }) =>
    chosen ? id === chosen.selectedCandidatePairId : Number(nominated) !== 0,
  );
}

function roundTripOf(entries: readonly StatsEntry[]): number {
  const times = [chosenWay(entries), ...waysIn(entries)];
  return times.map((pair) => secondsOf(pair?.currentRoundTripTime)).find((time) => time > 0) ?? 0;
}

/** A picture that is switched off tells nothing of the line. */
export function takeSample(
  entries: readonly StatsEntry[],
  before: Counters,
  video: { localVideo: boolean; remoteVideo: boolean },
): { sample: Sample; counters: Counters } {
  const inbound = new Map<string, { received: number; lost: number }>();
  const sent = new Map<string, number>();
  const lostOfSent = new Map<string, number>();
  const sample: Sample = {
    received: 0,
    lost: 0,
    sent: 0,
    lostOfSent: 0,
    jitterIn: 0,
    jitterOut: 0,
    roundTrip: roundTripOf(entries),
  };

  for (const entry of entries) {
    const { id, type } = entry;
    const isVideo = (entry.kind ?? entry.mediaType) === "video";
    const jitter = isVideo ? 0 : secondsOf(entry.jitter);
    if (type === "outbound-rtp" && !entry.isRemote && (!isVideo || video.localVideo)) {
      sent.set(id, countOf(entry.packetsSent));
      sample.sent += growth(countOf(entry.packetsSent), before.sent.get(id));
    }
    if (type === "remote-inbound-rtp" && (!isVideo || video.localVideo)) {
      lostOfSent.set(id, countOf(entry.packetsLost));
      sample.lostOfSent += growth(countOf(entry.packetsLost), before.lostOfSent.get(id));
      sample.jitterOut = Math.max(sample.jitterOut, jitter);
    }
    if (type === "inbound-rtp" && (!isVideo || video.remoteVideo)) {
      const now = { received: countOf(entry.packetsReceived), lost: countOf(entry.packetsLost) };
      const last = before.inbound.get(id);
      inbound.set(id, now);
      sample.received += growth(now.received, last?.received);
      if (last && now.received >= last.received) sample.lost += growth(now.lost, last.lost);
      sample.jitterIn = Math.max(sample.jitterIn, jitter);
    }
  }
  return { sample, counters: { inbound, sent, lostOfSent } };
}

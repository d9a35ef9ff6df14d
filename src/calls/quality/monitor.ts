/*
 * Turns a running call's statistics, tick by tick, into a verdict on whose connection is poor, and
 * publishes it when it changes. What is learnt about a call sits in one `run` record, which a
 * start and a stop replace whole; statistics count only between the two. Small requests to the
 * server run beside the ticks, and their times help to tell a poor own line from a poor other one.
 * Signals from the other side feed the same record, and findings about the own line are signalled
 * back.
 */
import { globalState } from "@/core/globalState";
import { isSocketConnected } from "@/core/state/socket";
import { device, type StatsEntry } from "@/device";
import { ECallConfigEventAction } from "@/wire/enums";
import type { IncomingControl } from "@/wire/socket/calls";
import { callSignalEmitter } from "../signals";
import { type Counters, NO_COUNTERS, takeSample } from "./sample";
import {
  addSample,
  isWarm,
  judge,
  NO_VERDICT,
  type PeerReport,
  type Probe,
  serverVerdict,
  type Verdict,
} from "./verdict";

const KEEPS_PROBES = 3;
const PROBE_GAP_MS = 3000;
const BASELINE_GAP_MS = 20_000;
const PROBE_TIMEOUT_MS = 4000;
/** A probe that has taken this long already counts as slow. */
const LATE_PROBE_MS = 1000;

interface Quality {
  self: boolean;
  peer: boolean;
}

interface Run {
  counters: Counters;
  verdict: Verdict;
  peerReport: PeerReport | null;
  probes: Probe[];
  /** The quickest answer while all was well. */
  baseline: number;
  /** When the probe that is on its way has left. */
  probing?: number | undefined;
  lastProbeAt: number;
  lastBaselineAt: number;
}

const atRest = (): Run => ({
  counters: NO_COUNTERS,
  verdict: NO_VERDICT,
  peerReport: null,
  probes: [],
  baseline: 0,
  lastProbeAt: Number.NEGATIVE_INFINITY,
  lastBaselineAt: Number.NEGATIVE_INFINITY,
});

/** Any answer will do: only its time counts. */
async function askServer(startedAt: number): Promise<number> {
  const signal = AbortSignal.timeout(PROBE_TIMEOUT_MS);
  const url = `${globalState.apiUrls.node}?nq=${Math.round(startedAt)}`;
  // An error status still counts as an answer, since fetch rejects only when no response comes or
  // the time is up; that gives infinity.
  const hasAnswered = await fetch(url, { method: "HEAD", signal }).then(
    () => true,
    () => false,
  );
  return hasAnswered ? performance.now() - startedAt : Number.POSITIVE_INFINITY;
}

/** Tells whose connection is poor in a call of the device's call service. */
function createMonitor() {
  /** Replaced at each start, so that a probe of an earlier call finds nobody. */
  let run = atRest();
  let getPeer: (() => string) | undefined;
  let quality: Quality = { self: false, peer: false };
  let publish: (quality: Quality) => void = () => {};

  function announce(next: Quality): void {
    if (next.self === quality.self && next.peer === quality.peer) return;
    quality = next;
    publish(next);
  }

  async function probe(isBaseline: boolean): Promise<void> {
    const mine = run;
    // One probe at a time for each run. A probe may last 4 s while the gap is 3 s, so the gap
    // alone would let a second one overlap.
    if (!globalState.apiUrls.node || mine.probing !== undefined) return;
    const startedAt = performance.now();
    mine.probing = mine.lastProbeAt = startedAt;
    if (isBaseline) mine.lastBaselineAt = startedAt;
    const ms = await askServer(startedAt);
    mine.probing = undefined;
    // Baseline times stay out of `probes`. A failed one is infinite and so not below the bound,
    // which leaves the baseline at 0, meaning none yet.
    if (!isBaseline) {
      mine.probes = [...mine.probes, { at: performance.now(), ms }].slice(-KEEPS_PROBES);
    } else if (ms < (mine.baseline || Number.POSITIVE_INFINITY)) mine.baseline = ms;
  }

  function probesBy(now: number): Probe[] {
    const { probing, probes } = run;
    // A probe that left 1500 ms ago enters as 1500 ms without waiting for its end; with one stored
    // answer that makes the two that `serverVerdict` needs.
    const isLate = probing !== undefined && now - probing > LATE_PROBE_MS;
    return isLate ? [...probes, { at: now, ms: now - probing }] : probes;
  }

  return {
    getState: (): Quality => ({ ...quality }),

    start(peer: () => string, onChange: (quality: Quality) => void): void {
      run = atRest();
      getPeer = peer;
      publish = onChange;
      announce({ self: false, peer: false });
    },

    stop(): void {
      run = atRest();
      getPeer = undefined;
      announce({ self: false, peer: false });
    },

    hear({ action, from, data }: IncomingControl): void {
      if (action !== ECallConfigEventAction.networkQuality || from !== getPeer?.()) return;
      run.peerReport = { isPoor: data?.isEnabled === true, at: performance.now() };
    },

    /** Once a second, with the newest statistics. */
    processStats(
      entries: readonly StatsEntry[],
      video: { localVideo: boolean; remoteVideo: boolean },
    ): void {
      const to = getPeer?.();
      if (to === undefined) return;
      const { sample, counters } = takeSample(entries, run.counters, video);
      run.counters = counters;
      run.verdict = addSample(run.verdict, sample);
      // Warm-up ticks still move the counters and the window, so the fifth tick, the first to be
      // judged, has real growth behind it.
      if (!isWarm(run.verdict)) return;

      const now = performance.now();
      const judgement = judge(run.verdict, {
        now,
        isAudioOnly: !video.localVideo && !video.remoteVideo,
        network: device.network.quality(),
        server: serverVerdict(probesBy(now), run.baseline, now),
        peerReport: run.peerReport,
        canReport: to !== "" && isSocketConnected(),
      });
      run.verdict = judgement.verdict;
      if (judgement.isDegraded && now - run.lastProbeAt >= PROBE_GAP_MS) void probe(false);
      if (!judgement.isDegraded && now - run.lastBaselineAt >= BASELINE_GAP_MS) void probe(true);
      // False is news as well: it tells the other side that the own line isn't poor. Only
      // undefined means silence.
      if (judgement.report !== undefined) {
        const action = ECallConfigEventAction.networkQuality;
        callSignalEmitter.onConfigChange({ action, to, data: { isEnabled: judgement.report } });
      }
      announce(judgement.quality);
    },
  };
}

export const callNetworkQualityMonitor = createMonitor();

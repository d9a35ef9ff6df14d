/*
 * Works out how fast each side of a call is sending and what kind of way its packets take, and
 * keeps the latest result in a store. Each measurement compares two successive sets of statistics:
 * outgoing bytes speak for the own side, incoming ones for the other. Which stream is looked at,
 * and what counts as slow, depends on whether that side sends a picture or is muted.
 */
import { createRecordStore } from "@/core/createStore";
import { MEGABYTE } from "@/core/helpers/files";
import type { StatsEntry } from "@/device";
import { EICECANDIDATETYPE } from "@/wire/enums";
import type { Call } from "../currentCall";
import { chosenWay } from "./sample";

export interface Direction {
  /** Kilobits in the last second. */
  bitrate: number;
  isSlow: boolean;
  /** In all, in MiB. */
  total: number;
}

type Policy = "STUN" | "TURN" | "LOCAL";

/** For the banner about a slow line and the call's details. Nulls and nothing while no call runs. */
export const callSpeed = createRecordStore<{
  mine: Direction | null;
  other: Direction | null;
  localTransportPolicy?: Policy | undefined;
  remoteTransportPolicy?: Policy | undefined;
}>({ mine: null, other: null });

const { STUN, TURN, LOCAL } = EICECANDIDATETYPE;
/**
 * Types missing from this table give undefined, so no policy is shown for them.
 */
const POLICIES = new Map<unknown, Policy>([
  [STUN, "STUN"],
  [TURN, "TURN"],
  [LOCAL, "LOCAL"],
]);

type Switches = Pick<Call, "isCameraOff" | "isMuted">;
type Side = Switches & Pick<Call, "isAudio">;

const sendsPicture = ({ isAudio, isCameraOff }: Side) => !isAudio && !isCameraOff;

/** Below this bitrate, in kbit/s, the line that a side sends on counts as slow. */
export function getThreshHold(side: Side): number {
  if (sendsPicture(side)) return 100;
  return side.isMuted ? 5 : 15;
}

const expectedOf = (side: Side) => ({
  kind: sendsPicture(side) ? "video" : "audio",
  threshold: getThreshHold(side),
});

function directionOf(
  entries: readonly StatsEntry[],
  before: readonly StatsEntry[],
  {
    type,
    field,
    kind,
    threshold,
  }: Record<"type" | "field" | "kind", string> & { threshold: number },
): Direction | null {
  const entry = entries.find(
    (it) => it.type === type && !it.isRemote && (it.kind ?? it.mediaType) === kind,
  );
  // Without the same stream in the earlier set there is nothing to subtract, so a first look gives
  // null.
  const last = before.find(({ id }) => id === entry?.id);
  const bytes = Number(entry?.[field]) || 0;
  if (!entry || !last || bytes === 0) return null;
  const elapsed = Number(entry.timestamp) - Number(last.timestamp);
  // Timestamps are in milliseconds, and bits per millisecond are kilobits per second: 5000 bytes
  // more after 1000 ms make 40.
  const rate = Math.floor((8 * (bytes - Number(last[field]))) / elapsed);
  // Written as a negation so that NaN, from a missing number, is dropped along with a negative
  // rate from a total that began anew.
  if (!(rate >= 0)) return null;
  return { bitrate: rate, isSlow: rate < threshold, total: Number((bytes / MEGABYTE).toFixed(2)) };
}

function policyOf(entries: readonly StatsEntry[], side: "local" | "remote"): Policy | undefined {
  const way = chosenWay(entries);
  const candidate = entries.find(({ id }) => id === way?.[`${side}CandidateId`]);
  return POLICIES.get(candidate?.candidateType);
}

/** While the own line is slow, what comes in says nothing of the other one. */
export function measureSpeed(
  call: Side & { participants: readonly [Switches, ...unknown[]] },
  entries: readonly StatsEntry[],
  before: readonly StatsEntry[],
): void {
  const mine = directionOf(entries, before, {
    ...expectedOf(call),
    type: "outbound-rtp",
    field: "bytesSent",
  });
  // Participants carry their own switches, but whether it is an audio call is known from the call
  // alone.
  const other = directionOf(entries, before, {
    ...expectedOf({ ...call.participants[0], isAudio: call.isAudio }),
    type: "inbound-rtp",
    field: "bytesReceived",
  });
  callSpeed.set({
    mine,
    other: mine?.isSlow ? callSpeed.get().other : other,
    localTransportPolicy: policyOf(entries, "local"),
    remoteTransportPolicy: policyOf(entries, "remote"),
  });
}

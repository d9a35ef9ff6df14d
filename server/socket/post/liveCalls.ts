/**
 * The calls that ring or run. Only their two parties hear of them, and once a phone has answered, only
 * the two phones. It lives in memory: phones that talk need no server, and a ringing one asks again.
 */
import { ECallConfigEventAction, ECallType, EScoketEvents } from "@/wire/enums";
import type { Context } from "../../context";
import type { Asker } from "../../security/lookups";
import { MINUTE, SECOND } from "../../time";
import { referralRecord } from "../../views/referral";
import type { Connection, Connections } from "../line/connections";
import type { Turns } from "../turns/turns";
import { type Audience, hasAnswered, ownDevicesOf, reachByCall } from "./gate";
import type { Post } from "./post";
import type { Pushes } from "./pushes";
import { KB } from "./space";

/** A phone that comes back within this time takes up its call again. */
const AWAY_AT_MOST = 30 * SECOND;
/** Longer than any app lets a call ring, for apps that were killed. */
const RINGS_AT_MOST = MINUTE;
/** Older ones aren't offered to a phone that connects: its caller is about to give up. */
const OFFERED_FOR = 50 * SECOND;
/** The phone rings for the first, and says to the others that it is busy. Each comes with an offer. */
const MOST_OFFERED = 3;
/** The last words of a call may arrive after its end. */
const HEARD_AFTER_END = 30 * SECOND;
/** So much may pass between the phones while nobody talks. The callee sees nothing of it, and may not know the caller. */
const MOST_UNANSWERED = 50;

interface Party {
  audience: Audience;
  /** The phone that has placed or answered the call; null while several may ring. */
  udid: string | null;
}

export interface LiveCall {
  id: string;
  pushId: string;
  isAudioCall: boolean;
  caller: Party;
  callee: Party;
  phase: "open" | "ringing" | "running" | "over";
  startedAt: number;
  /** While it rings. */
  callerOffer?: string | undefined;
  /** The callee's devices that have said anything of it. */
  reached: Set<string>;
  /** The lines on which a greeting has told of it. An offer that comes after that would find the line busy, with itself. */
  listedOn: WeakSet<Connection>;
  /** How much has been passed on while nobody talked. */
  unanswered: number;
}

interface Meant {
  id?: string | undefined;
  isRunning?: boolean;
  /** The device was called in it. */
  isCalled?: boolean;
}

type Parts = Context & { connections: Connections; turns: Turns; post: Post; pushes: Pushes };

const endOf = (event: { id: string; from: string; to: string; data: object | null }) => ({
  action: ECallConfigEventAction.callFinished,
  ...event,
});

export function createLiveCalls(context: Parts) {
  const { store, limiter, connections, turns, post, pushes } = context;
  const calls = new Map<string, LiveCall>();

  const isOf = ({ audience, udid }: Party, device: Connection) =>
    audience.account === device.account && (udid === null || udid === device.udid);

  /** Whether this very phone has placed or answered it. */
  const isHeldBy = ({ caller, callee }: LiveCall, { account, udid }: Connection) =>
    [caller, callee].some((party) => party.audience.account === account && party.udid === udid);

  /** The side of the device itself, and the other one. */
  function sidesFor(call: LiveCall, device: Connection): { own: Party; other: Party } | null {
    const { caller, callee } = call;
    if (isOf(caller, device)) return { own: caller, other: callee };
    return isOf(callee, device) ? { own: callee, other: caller } : null;
  }

  const phonesOf = ({ audience, udid }: Party) =>
    connections.served(audience.account).filter((phone) => udid === null || phone.udid === udid);

  /** `by` says who has caused it. The audience of either party names the caller. */
  const inCall = (
    { id, callee, caller }: LiveCall,
    party: Party,
    isCurrent: () => boolean,
    by: Asker = party.audience.sender,
  ) => ({
    ...{ callId: id, sender: by, isCurrent },
    isAnswered: party === caller || callee.udid !== null,
  });

  /** On a slow line it may wait until the call is over. Then only a short word still matters, which may stop what rings. */
  function tell(
    call: LiveCall,
    party: Party,
    by: Connection,
    [event, payload]: readonly [event: string, payload: object],
  ): void {
    const { id } = call;
    const isShort = event === EScoketEvents.ONCONFIGCHANGE;
    const isCurrent = () => (isShort ? calls.has(id) : call.phase !== "over");
    for (const phone of phonesOf(party)) {
      post.sendInCall(phone, inCall(call, party, isCurrent, by), [event, { ...payload, id }]);
    }
  }

  /** Strangers may ring by the dozen, so an offer that has to wait is sealed only as it leaves. */
  function offer(call: LiveCall, payload: object): void {
    for (const phone of phonesOf(call.callee)) {
      const isCurrent = () => call.phase === "ringing" && !call.listedOn.has(phone);
      const told = { ...inCall(call, call.callee, isCurrent), reread: () => payload };
      post.sendInCall(phone, told, [EScoketEvents.REQUEST, payload]);
    }
  }

  function after(ms: number, work: () => void): void {
    setTimeout(() => turns.run("Ending a call", work), ms).unref();
  }

  /** Tells a party that the other one has hung up, or that one of its own phones has seen to it. */
  function hangUp(call: LiveCall, party: Party, by?: Connection): void {
    const from = (party === call.caller ? call.callee : call.caller).audience.account;
    const to = party.audience.account;
    // Where no phone has ended it, one of the two may know nothing of it any more.
    const data = { isElsewhere: by?.account === to, isForgotten: !by };
    if (party === call.callee) pushes.stopRinging(call.id, !data.isElsewhere);
    const event = endOf({ id: call.id, from, to, data });
    // Overtaken by that, the ringing would go on.
    for (const phone of phonesOf(party)) {
      turns.afterCommit(() => phone.line.departures.dropPast(call.id));
      if (phone.udid === by?.udid) continue;
      const told = inCall(call, party, () => true, by);
      post.sendInCall(phone, told, [EScoketEvents.ONCONFIGCHANGE, event]);
    }
  }

  const outcomeOf = ({ phase }: LiveCall): ECallType =>
    phase === "running" ? ECallType.COMPLETE : ECallType.MISSED;

  function end(call: LiveCall, status = outcomeOf(call), by?: Connection): void {
    if (call.phase === "over") return;
    Object.assign(call, { phase: "over", callerOffer: undefined });
    store.calls.setStatus(call.id, status);
    hangUp(call, call.caller, by);
    hangUp(call, call.callee, by);
    after(HEARD_AFTER_END, () => calls.delete(call.id));
  }

  /** The phones have talked on while the server restarted, and only the log still knows of their call. */
  function endForgotten({ account: from }: Connection, id: string, status?: ECallType): void {
    const call = store.calls.find(from, id);
    if (call?.status !== ECallType.ACCEPTED) return;
    store.calls.setStatus(id, status ?? ECallType.COMPLETE);
    const to = from === call.caller ? call.receiver : call.caller;
    const event = endOf({ id, from, to, data: null });
    for (const phone of connections.served(to)) {
      post.send(phone, EScoketEvents.ONCONFIGCHANGE, event);
    }
  }

  /** As the callee is to see it: under the name that he has given the caller, if any. */
  function describe({ id, caller, callee, isAudioCall, callerOffer }: LiveCall) {
    const from = caller.audience.account;
    const { userName, imageUrl } = referralRecord(
      context,
      callee.audience.account,
      store.accounts.get(from),
    );
    return {
      id,
      from,
      callerName: userName,
      callerProfileImage: imageUrl,
      isAudioCall: Number(isAudioCall),
      callerOffer,
    };
  }

  const isAway = (party: Party) => phonesOf(party).length === 0;

  return {
    /** A phone has one call, so that a new one ends what is left of its last. */
    open(
      device: Connection,
      callee: Audience,
      { pushId, isAudioCall }: Pick<LiveCall, "pushId" | "isAudioCall">,
    ): string {
      for (const call of [...calls.values()].filter((it) => isHeldBy(it, device))) {
        if (call.pushId === pushId) return call.id;
        end(call);
      }
      const [caller, receiver] = [device.account, callee.account];
      const id = store.calls.add({
        pushId,
        caller,
        receiver,
        isAudioCall,
        status: ECallType.PENDING,
        callerName: store.contacts.between(receiver, caller).name,
        receiverName: store.contacts.between(caller, receiver).name,
      });
      const call: LiveCall = {
        id,
        pushId,
        isAudioCall,
        caller: { audience: ownDevicesOf(device), udid: device.udid },
        callee: { audience: callee, udid: null },
        phase: "open",
        startedAt: Date.now(),
        reached: new Set(),
        listedOn: new WeakSet(),
        unanswered: 0,
      };
      calls.set(id, call);
      after(RINGS_AT_MOST, () => call.phase !== "running" && end(call));
      return id;
    },

    ring(device: Connection, id: string, callerOffer: string | undefined): void {
      const call = calls.get(id);
      if (call?.phase !== "open" || !isOf(call.caller, device)) return;
      if (!reachByCall(store, device, call.callee.audience.account, call.isAudioCall)) return;
      Object.assign(call, { phase: "ringing", callerOffer });
      const { from, callerName: name, callerProfileImage: profileImage } = describe(call);
      const caller = { name, profileImage };
      const { isAudioCall } = call;
      const data = { id, from, caller, isAudioCall, callerOffer };
      offer(call, { from, caller, data, id });
      pushes.ring(call.callee.audience, {
        ...{ id, from, isAudioCall, pushId: call.pushId },
        isRinging: () => call.phase === "ringing",
        hasReached: (udid) => call.reached.has(udid),
      });
    },

    /** False when another phone was faster, or the caller has hung up. */
    answer(device: Connection, id: string): boolean {
      const call = calls.get(id);
      if (!call || !isOf(call.callee, device)) return false;
      if (call.phase === "running") return true;
      if (call.phase !== "ringing") return false;
      hangUp(call, call.callee, device);
      Object.assign(call, { phase: "running", callerOffer: undefined });
      call.callee.udid = device.udid;
      store.calls.setStatus(id, ECallType.ACCEPTED);
      return true;
    },

    end(device: Connection, id: string, status?: ECallType): void {
      const call = calls.get(id);
      if (!call) endForgotten(device, id, status);
      else if (sidesFor(call, device)) end(call, status, device);
    },

    /** The newest call in which this device may speak to `other`, of those that are meant. */
    between(device: Connection, other: string, meant: Meant): LiveCall | undefined {
      return [...calls.values()].findLast((call) => {
        const sides = sidesFor(call, device);
        return (
          sides?.other.audience.account === other &&
          (!meant.id || call.id === meant.id) &&
          (!meant.isRunning || call.phase === "running") &&
          (!meant.isCalled || sides.own === call.callee)
        );
      });
    },

    relay(device: Connection, call: LiveCall, event: string, payload: object): void {
      const other = sidesFor(call, device)?.other;
      if (!other) return;
      if (other === call.caller) call.reached.add(device.udid);
      if (call.phase !== "running") {
        call.unanswered += 1;
        if (call.unanswered > MOST_UNANSWERED) return;
      }
      if (!limiter.hasLeft("callSignalsKb", device.account)) {
        limiter.tell("callSignalsKb");
        return;
      }
      limiter.count("callSignalsKb", device.account, JSON.stringify(payload).length / KB);
      tell(call, other, device, [event, { ...payload, from: device.account }]);
    },

    /**
     * Asks a phone that connects after its calls. A restarted app has none, and hangs up. In an
     * answered call the other phone hears of this as well, since what it has said meanwhile is
     * lost. The end of a call may be lost too: the phone would then wait for nobody, or ring
     * although another has answered.
     */
    remind(device: Connection): void {
      const to = device.account;
      const say = (event: object) => post.send(device, EScoketEvents.ONCONFIGCHANGE, event);
      for (const call of calls.values()) {
        const { id, phase, caller, callee } = call;
        if (callee.audience.account === to && callee.udid && callee.udid !== device.udid) {
          say(endOf({ id, from: caller.audience.account, to, data: { isElsewhere: true } }));
        }
        const other = phase !== "open" && isHeldBy(call, device) && sidesFor(call, device)?.other;
        if (!other) continue;
        const from = other.audience.account;
        const action = ECallConfigEventAction.callUiShowed;
        if (phase === "over") say(endOf({ id, from, to, data: { isForgotten: true } }));
        else say({ action, from, to, id });
        if (phase !== "running") continue;
        const event = { action, from: to, to: from };
        tell(call, other, device, [EScoketEvents.ONCONFIGCHANGE, event]);
      }
    },

    /**
     * What still rings for a phone that is greeted, and is to be told to it. First what it rings for already, as it takes a
     * call that isn't named for over, then those whom its owner has answered. Strangers may ring by the dozen.
     */
    waitingFor(device: Connection) {
      const rankOf = ({ reached, caller: { audience } }: LiveCall) => {
        if (reached.has(device.udid)) return 0;
        return hasAnswered(store, audience.account, device.account) ? 1 : 2;
      };
      const offered = [...calls.values()]
        .filter(
          (call) =>
            call.phase === "ringing" &&
            call.callee.audience.account === device.account &&
            call.startedAt > Date.now() - OFFERED_FOR,
        )
        .sort((one, other) => rankOf(one) - rankOf(other))
        .slice(0, MOST_OFFERED);
      for (const call of offered) call.listedOn.add(device);
      return offered.map(describe);
    },

    /** Without its caller a call rings no longer. A running one needs nobody here. */
    onLeave(device: Connection): void {
      for (const call of calls.values()) {
        if (call.phase === "over" || !sidesFor(call, device)) continue;
        after(AWAY_AT_MOST, () => {
          const isRunning = call.phase === "running";
          if (!isAway(call.caller) || (isRunning && !isAway(call.callee))) return;
          // The two may be talking on, as while the server restarts.
          if (isRunning) calls.delete(call.id);
          else end(call);
        });
      }
    },
  };
}

export type LiveCalls = ReturnType<typeof createLiveCalls>;

/*
 * Sets up calls between two accounts and passes their signals from one to the other. A caller
 * first asks for a call and gets an id, with which the call is then rung, answered and ended.
 * Connection data and control events name the other account instead, and are dropped without an
 * error when no matching call is found. The calls themselves live in `hub.calls`, which the
 * handlers share, while the limiter holds back whoever calls too often.
 */
import { z } from "zod";
import { ECallConfigEventAction, ECallType, EScoketEvents } from "@/wire/enums";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { refuse } from "../../refusal";
import { newCallId } from "../../store/calls";
import type { Hub } from "../hub";
import type { Connection } from "../line/connections";
import { type Router, WHILE_LEAVING } from "../line/router";
import { hasAnswered, reachByCall } from "../post/gate";

/** A browser's offer with video takes some six kilobytes. It can name about sixty formats at most, and would take twelve then. */
const LONGEST_DESCRIPTION = 16 * 1024;

const id = field.textOrNumber(100);
const to = field.userNumber;
const sdp = field.text(LONGEST_DESCRIPTION);

/**
 * Takes two actions out of the enum, so that `control` refuses them and the rest can be relayed.
 */
const { closeCallModal, signOutDuringACall, ...RELAYED } = ECallConfigEventAction;
const { callAccepted, callFinished, callUiShowed } = RELAYED;

const candidate = z.object({
  candidate: field.text(1000),
  sdpMid: z.string().max(100).nullish(),
  sdpMLineIndex: z.number().nullish(),
  usernameFragment: z.string().max(300).nullish(),
});

/**
 * `sdp` and `candidate` are both optional, so a signal may carry either, both or neither. The busy
 * notice comes in the place of a description and has no text of its own.
 */
const signal = z.object({
  to,
  sdp: z
    .union([
      z.object({ type: z.enum(["offer", "answer"]), sdp }),
      z.object({ type: z.literal(ECallConfigEventAction.userOnOtherCall) }),
    ])
    .optional(),
  candidate: candidate.optional(),
  isAudio: optional(field.flag),
  deviceOS: optional(field.text(20)),
});

const control = z.object({
  to,
  id: optional(id),
  action: z.enum(RELAYED),
  data: z
    .object({
      isEnabled: z.boolean().optional(),
      isCallNotAnswered: z.boolean().optional(),
      isForgotten: z.boolean().optional(),
      userNumber: optional(field.userNumber),
    })
    .nullish(),
});

/** From the callee: a person has declined, or the phone is in another call. */
const DECLINES: string[] = [
  ECallConfigEventAction.userBusy,
  ECallConfigEventAction.userOnOtherCall,
];
/**
 * Sent by the one who was called, so these actions also tell which way the call went.
 */
const FROM_CALLEE: string[] = [...DECLINES, callUiShowed, callAccepted];

/** Has a place for a call by somebody whom its receiver may not know. What this returns takes that place. */
function holdUnanswered({ store, limiter }: Hub, { account, address }: Connection, to: string) {
  // Nothing is counted between people who have answered before. The empty function spares the
  // handler a case of its own.
  if (hasAnswered(store, account, to)) return () => {};
  const ofAddress = `${to} ${address}`;
  // Both limits are checked before either is counted, so a refusal by the second leaves the first
  // as it was.
  limiter.check("callsUnansweredByAddress", ofAddress);
  limiter.check("callsUnanswered", to);
  return () => {
    limiter.count("callsUnansweredByAddress", ofAddress);
    limiter.count("callsUnanswered", to);
  };
}

export function callHandlers(router: Router, hub: Hub): void {
  const { store, limiter, calls } = hub;
  router.on(
    EScoketEvents.UPDATE_ACTIVE_CALL,
    z.object({ receiver: to, isAudioCall: field.flag, pushId: field.text(100).min(1) }),
    ({ receiver, ...call }, caller) => {
      const { account, address } = caller;
      // Spent before any other check, so attempts that are refused further down count too.
      limiter.spend("callsInARow", account);
      const toOne = limiter.shareOf(
        "callsInARow",
        `${receiver} ${address}`,
        `${account} ${receiver}`,
      );
      toOne.check();
      // Stands between `toOne.check` and `toOne.count`, so a call refused here isn't counted
      // against this pair.
      const takePlace = holdUnanswered(hub, caller, receiver);
      toOne.count();
      limiter.spend("calls", account);
      const callee = reachByCall(store, caller, receiver, call.isAudioCall);
      // The place is taken once the callee is found reachable. Callers who aren't let through
      // therefore don't use up the receiver's places for strangers.
      if (callee) takePlace();
      // To an unwanted caller it looks as if the other phone were off.
      return {
        status: "ok",
        data: { id: callee ? calls.open(caller, callee, call) : newCallId() },
      };
    },
  );

  router.on(
    EScoketEvents.REQUEST,
    z.object({ id, callerOffer: optional(sdp) }),
    ({ id, callerOffer }, caller) => calls.ring(caller, id, callerOffer),
  );

  router.on(
    EScoketEvents.UPDATE_CALL_STATUS,
    z.object({ id, status: z.enum(ECallType) }),
    ({ id, status }, caller) => {
      // Only a failed answer is refused here. A status other than these three passes the schema
      // and changes nothing.
      if (status === ECallType.ACCEPTED && !calls.answer(caller, id)) refuse("not_possible");
      if (status === ECallType.COMPLETE || status === ECallType.MISSED) {
        calls.end(caller, id, status);
      }
    },
  );

  router.on(
    EScoketEvents.DELETE_CURRENT_CALL_RECORD,
    z.object({ callID: id }),
    ({ callID }, caller) => calls.end(caller, callID),
    WHILE_LEAVING,
  );

  router.on(EScoketEvents.CALL, signal, ({ to, ...content }, caller) => {
    const call = calls.between(caller, to, { isRunning: true });
    if (call) calls.relay(caller, call, EScoketEvents.CALL, { to, ...content });
  });

  router.on(EScoketEvents.ONCONFIGCHANGE, control, ({ id, ...event }, caller) => {
    const declines = DECLINES.includes(event.action);
    // Two who call each other at once each have a call of their own.
    const isCalled = FROM_CALLEE.includes(event.action);
    // If A and B call each other and A sends `callAccepted`, `isCalled` is true, which points to
    // the call that B made.
    const call = calls.between(caller, event.to, { id, isCalled });
    if (!call) return;
    calls.relay(caller, call, EScoketEvents.ONCONFIGCHANGE, event);
    // A decline ends a call that still rings, but not one in another phase; `callFinished` ends it
    // in whatever phase. The other side has been sent the event by then.
    const isOver = declines ? call.phase === "ringing" : event.action === callFinished;
    if (isOver) calls.end(caller, call.id);
  });
}

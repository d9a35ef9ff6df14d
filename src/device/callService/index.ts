import { ECallConfigEventAction, ECallType, EScoketEvents } from "@/wire/enums";
import { type IncomingControl, type IncomingSignal, openedCallShape } from "@/wire/socket/calls";
import { isAccepted } from "@/wire/socket/replies";
import { checked } from "@/wire/socket/shapes";
import { onceRunOut } from "../shared/runOut";
import type {
  CallLine,
  CallMedia,
  DeviceCallEnd,
  DeviceCallEvent,
  DeviceCalls,
  IncomingCallRecord,
  Settings,
} from "../types";
import { noteCall } from "./notes";
import { createSession, type Session, type SessionStart } from "./session";

/** For a caller whose phone died: his app gives up long before. */
const RINGS_FOR_MS = 60_000;
/** From "Accept" to the other phone's answer. It may have to ask for its microphone first, and is slow to open it. */
const ANSWERS_WITHIN_MS = 30_000;

interface Running extends SessionStart {
  session: Session;
  id: string;
  incoming?: { call: IncomingCallRecord; rangAt: number };
  isAnswered: boolean;
  /** The other phone has forgotten the call, and leaves its log to this one. */
  isForgotten?: boolean | undefined;
}

const { callAccepted, callFinished, callUiShowed, userBusy, userOnOtherCall } =
  ECallConfigEventAction;

/** The call service of a phone that has none: a page's own, on the browser's WebRTC. */
export function createCallService(media: CallMedia, settings: Settings): DeviceCalls {
  const early: DeviceCallEvent[] = [];
  let tellApp = (event: DeviceCallEvent): void => void early.push(event);
  let line: CallLine;
  /** The running call, if any. Late steps compare it with the call that they were begun for. */
  let current: Running | undefined;
  /** Ends the wait until the call is answered here, or the other phone has said how it can be reached. */
  let stopWaiting = () => {};

  function begin(start: SessionStart, more: Pick<Running, "id" | "incoming">): Running {
    end("failed");
    const call: Running = {
      ...start,
      ...more,
      isAnswered: false,
      session: createSession(start, {
        line,
        media,
        say: (event) => current === call && tellApp(event),
        onEnd: (reason) => current === call && end(reason),
      }),
    };
    current = call;
    return call;
  }

  /** `tellsOther`: the call ends for both, and the other side has to hear of it from here. */
  function end(
    reason: DeviceCallEnd,
    tellsOther = reason === "failed" || reason === "noMedia",
  ): void {
    const call = current;
    if (!call) return;
    current = undefined;
    stopWaiting();
    const { session, incoming, id, other } = call;
    const talkedFor = session.talkedFor();
    const isLost = call.isForgotten || session.isLost();
    // Each phone gives up by itself, and the second hears from the first.
    const isTooSlow = session.isTooSlow() && (reason === "failed" || !tellsOther);
    if (tellsOther) session.hangUp();
    else session.close();
    // The other phone may be gone, so this one tells the server.
    if ((tellsOther || isLost) && id) {
      const status = talkedFor === undefined ? ECallType.MISSED : ECallType.COMPLETE;
      if (incoming && !call.isAnswered) {
        line.tell(EScoketEvents.ONCONFIGCHANGE, { id, to: other, action: userBusy });
      }
      // The server passes this on to the other phone.
      line.tell(EScoketEvents.UPDATE_CALL_STATUS, { id, status });
      line.tell(EScoketEvents.DELETE_CURRENT_CALL_RECORD, { callID: id });
    }
    const isLeftToOthers = reason === "elsewhere" || (reason === "noMedia" && !tellsOther);
    if (incoming && !isLeftToOthers) noteCall(settings, { ...incoming, talkedFor, isLost });
    tellApp({ type: "addDebugLog", data: `ended: ${reason}` });
    if (isTooSlow) tellApp({ type: "slowInternetConnection" });
    tellApp({ type: "callEnded", reason: isTooSlow ? "failed" : reason });
  }

  /** A step that fails ends its call, and no other. */
  function attempt(call: Running, step: () => Promise<unknown>): void {
    step().catch(() => current === call && end("failed"));
  }

  function hearControl({ id, action, data }: IncomingControl): void {
    if (!current?.id || current.id !== id) return;
    if (action === callUiShowed && current.isOutgoing) {
      if (!current.isAnswered) tellApp({ type: "ringing" });
      // The server repeats it to a phone that is back on the line. An answer may have come meanwhile.
      const { session } = current;
      attempt(current, () => session.offerAgain());
    }
    if (action === callAccepted && current.isOutgoing && !current.isAnswered) {
      stopWaiting();
      stopWaiting = onceRunOut(ANSWERS_WITHIN_MS, () => end("notAnswered", true));
      tellApp({ type: "acceptedByReceiver" });
    }
    if (action === userBusy) end("busy");
    if (action === userOnOtherCall) end("onAnotherCall");
    if (action !== callFinished || !current) return;
    current.isForgotten = data?.isForgotten;
    if (data?.isElsewhere) end("elsewhere");
    else end(current.incoming && !current.isAnswered ? "missed" : "hungUp");
  }

  function hearSignal({ id, sdp, candidate }: IncomingSignal): void {
    const call = current;
    if (!call?.id || call.id !== id) return;
    if (call.isOutgoing && !call.isAnswered && sdp?.type === "answer") {
      call.isAnswered = true;
      stopWaiting();
      tellApp({ type: "acceptedByReceiver" });
      call.session.begin();
    }
    attempt(call, async () => {
      const hearing = call.session.hear({ sdp, candidate });
      // A running call goes on, and looks for the other phone again.
      await (call.session.talkedFor() === undefined ? hearing : hearing.catch(() => {}));
    });
  }

  return {
    attachLine(given) {
      line = given;
      line.onControl(hearControl);
      line.onSignal(hearSignal);
    },

    listen(listener) {
      tellApp = listener;
      for (const event of early.splice(0)) listener(event);
    },

    startOutGoingCall(record) {
      const { to: other, isAudioCall: isAudio } = record;
      const call = begin({ other, isAudio, isOutgoing: true }, { id: "" });
      attempt(call, async () => {
        const opening = call.session.open().then((isOpen) => {
          if (!isOpen && current === call) end("noMedia");
        });
        const asking = line.ask(EScoketEvents.UPDATE_ACTIVE_CALL, { ...record, receiver: other });
        const [reply] = await Promise.all([asking, opening]);
        const id = checked(openedCallShape, reply)?.data.id;
        if (id) await call.session.connect();
        const offer = await call.session.offer();
        if (current !== call) {
          if (id) line.tell(EScoketEvents.DELETE_CURRENT_CALL_RECORD, { callID: id });
          return;
        }
        if (!id || !offer) return end("failed");
        call.id = id;
        tellApp({ type: "callId", id });
        line.tell(EScoketEvents.REQUEST, { ...record, id, callerOffer: offer });
      });
    },

    receiveCall(record) {
      const { id, from: other, isAudioCall: isAudio } = record;
      if (current) return;
      begin(
        { other, isAudio, isOutgoing: false },
        { id, incoming: { call: record, rangAt: line.now() } },
      );
      stopWaiting = onceRunOut(RINGS_FOR_MS, () => end("missed"));
      tellApp({ type: "incomingCall", call: record });
      line.tell(EScoketEvents.ONCONFIGCHANGE, { id, to: other, action: callUiShowed });
    },

    onAcceptCall(isOnlyDevice) {
      const call = current;
      if (!call?.incoming || call.isAnswered) return;
      const { id, callerOffer: sdp } = call.incoming.call;
      stopWaiting();
      attempt(call, async () => {
        const isOpen = await call.session.open();
        if (current !== call) return;
        if (!isOpen) return end("noMedia", isOnlyDevice);
        // Only now do the account's other devices stop ringing.
        const accept = { id, status: ECallType.ACCEPTED };
        const reply = await line.ask(EScoketEvents.UPDATE_CALL_STATUS, accept);
        if (current !== call) return;
        if (!isAccepted(reply)) return end("elsewhere");
        call.isAnswered = true;
        tellApp({ type: "accepted" });
        call.session.begin();
        await call.session.connect();
        await call.session.hear({ sdp: { type: "offer", sdp } });
      });
    },

    onRejectCall: () => end("hungUp", true),
    leaveCall: () => end("noMedia", false),
    endCall: () => end("hungUp", true),
    toggleAudio: (isOn) => current?.session.toggle("AudioToggled", isOn),
    toggleVideo: (isOn) => current?.session.toggle("VideoToggled", isOn),
    switchCamera: async () => current?.session.switchCamera() ?? true,
    peerConnectionGetStats: async () => current?.session.stats() ?? [],
  };
}

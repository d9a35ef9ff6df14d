/** Phones with the whole app and calls without sound. */
import { vi } from "vitest";
import type { TestServer } from "../network/server";
import { watchOutputs } from "../outputs";
import { eventually } from "./chatting";
import { befriend, openMessenger } from "./messenger";

async function load() {
  const { callEngine } = await import("@/core/engines/calls");
  const { engine } = await import("@/calls/engine");
  // Gives the app the very engine that tests drive as `phone.engine`, so both act on the same
  // calls.
  callEngine.install(async () => engine);
  const controls = await import("@/calls/controls");
  const { currentCall } = await import("@/calls/currentCall");
  return {
    engine,
    controls,
    ...(await import("@/calls/screens/call/declineAndWrite")),
    // Reads the store anew at each call; a value taken while loading would stay as it was before
    // the first call.
    call: () => currentCall.get(),
    channelCall: await import("@/calls/uncalled/channelCall"),
    participants: await import("@/calls/uncalled/participants"),
    groupCalls: await import("@/calls/uncalled/groupCalls"),
    mediasoupSocketEmitter: (await import("@/transport/uncalled")).mediasoupSocketEmitter,
    ...(await import("@/core/appLock")),
    noteProofs: (await import("@/core/state/proofs")).noteProofs,
    followPin: (await import("@/core/changedPin")).followPin,
    incomingCallChannel: (await import("@/core/channels")).incomingCallChannel,
    openSkipWindow: (await import("@/services/security/skipWindow")).openSkipWindow,
    resumeAfterUnlock: (await import("@/services/lock/afterUnlock")).resumeAfterUnlock,
    markRead: (await import("@/messaging/telling/readSync")).markRead,
    ...(await import("@/messaging/control/chats/erasing")),
    recheckConversation: (await import("@/messaging/outbox/establish")).recheckConversation,
    ...(await import("@/services/callLogs/deletion")),
    ...(await import("@/services/callLogs/processStored")),
    ...(await import("@/messaging/chats/callHistory")),
    signoutProcess: (await import("@/services/session/signOut")).signoutProcess,
    emitLocalEvent: (await import("@/core/events")).emitLocalEvent,
    ...(await watchOutputs()),
  };
}

export const openCaller = (server: TestServer, name: string) =>
  openMessenger(server, name, { load });
export type CallPhone = Awaited<ReturnType<typeof openCaller>>;

export async function adaAndBen(server: TestServer) {
  // Ben's phone starts loading only after Ada's is ready, as the elements of the array are awaited
  // in turn.
  const [ada, ben] = [await openCaller(server, "Ada"), await openCaller(server, "Ben")];
  await befriend(ada, ben);
  return { ada, ben };
}

export async function dial(from: CallPhone, to: CallPhone, isAudio = true): Promise<void> {
  // The friend is looked up in the caller's own database, so the two have to be befriended first.
  // Nothing here waits for the other side to ring; use `phaseOf` for that.
  const friend = await from.dbService.getFriendByNumber(to.userNumber);
  await from.engine.newInitCall(friend, to.userNumber, isAudio);
}

/**
 * Bound before `redial` replaces `performance.now`, so the real clock can still be read
 * afterwards.
 */
const realNow = performance.now.bind(performance);

/** Moves the clock past the two seconds in which a second press is ignored. */
export function redial(from: CallPhone, to: CallPhone, isAudio?: boolean): Promise<void> {
  // The difference is what earlier redials have added: about 0 at first, so the clock goes 5000 ms
  // ahead; about 5000 the next time, so it goes 10,000 ahead. Without it a second redial would not
  // move the clock at all.
  const ahead = performance.now() - realNow() + 5000;
  vi.spyOn(performance, "now").mockImplementation(() => realNow() + ahead);
  return dial(from, to, isAudio);
}

/**
 * Before there is a call this reads undefined, and the poll simply tries again.
 */
export const phaseOf = (phone: CallPhone) => eventually(() => phone.call()?.phase);
export const endOf = (phone: CallPhone) => eventually(() => phone.call()?.end);

export async function connect(ada: CallPhone, ben: CallPhone, isAudio = true): Promise<void> {
  await dial(ada, ben, isAudio);
  // Ben can answer only once the call has reached him, and each side gets to "connected" in its
  // own time, so both are waited for.
  await phaseOf(ben).toBe("incoming");
  await phaseOf(ada).toBe("ringing");
  await ben.controls.answerCall();
  await phaseOf(ada).toBe("connected");
  await phaseOf(ben).toBe("connected");
}

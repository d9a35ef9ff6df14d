/*
 * Runs the call service against a memory device with a partly replaced peer, to check when a call
 * that fails also reports a slow line. answeredCall supplies a line that accepts everything, a
 * count of responses that grows with the fake clock, and then the other phone's answer. From there
 * a test moves time on, changes the peer's state or hangs up, and compares the reports in their
 * order.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ECallConfigEventAction } from "@/wire/enums";
import { createMemoryDevice } from "../memory";
import type { CallLine, DeviceCallEvent, PeerEvents } from "../types";
import { createCallService } from ".";

// The fake clock stands in for Date too, so secondsPassed and the line's time move only when a
// test advances them.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** An answered call that isn't connected, and hears something from the other phone for some seconds. */
async function answeredCall(hearsForSeconds: number) {
  const { callMedia, settings } = createMemoryDevice();
  const begunAt = Date.now();
  const secondsPassed = () => (Date.now() - begunAt) / 1000;
  let events: PeerEvents | undefined;
  const media = {
    ...callMedia,
    connect(configuration: RTCConfiguration, given: PeerEvents) {
      events = given;
      // Grows by one a second and then stands still: with 12 it reads 5, 10, 12, 12 after 5, 10,
      // 15 and 20 seconds. watchTrickle goes by growth, so a count that stands still is silence to
      // it.
      const responsesReceived = () => Math.min(secondsPassed(), hearsForSeconds);
      return {
        ...callMedia.connect(configuration, given),
        receive: async () => undefined,
        stats: async () => [
          { id: "way", type: "candidate-pair", responsesReceived: responsesReceived() },
        ],
      };
    },
  };
  const hearing: { signal?: Parameters<CallLine["onSignal"]>[0] } = {};
  const controls: Parameters<CallLine["onControl"]>[0][] = [];
  const calls = createCallService(media, settings);
  calls.attachLine({
    ask: async () => ({ status: "ok", data: { id: "7" } }),
    tell() {},
    isUp: () => true,
    configuration: async () => ({}),
    now: Date.now,
    onSignal(listener) {
      hearing.signal = listener;
      return () => {};
    },
    onControl(listener) {
      controls.push(listener);
      return () => {};
    },
  });
  const reports: string[] = [];
  calls.listen((event: DeviceCallEvent) => {
    if (event.type === "callEnded") reports.push(event.reason);
    if (event.type === "slowInternetConnection") reports.push("slow");
  });
  calls.startOutGoingCall({ to: "2", from: "1", isAudioCall: true, pushId: "" });
  // Advancing by nothing still lets waiting promises settle, so the service can get its id and
  // connect before the answer comes in.
  await vi.advanceTimersByTimeAsync(0);
  hearing.signal?.({ id: "7", from: "2", isAudio: true, sdp: { type: "answer", sdp: "" } });
  return {
    reports,
    calls,
    change: (state: "connected" | "disconnected") => events?.onState(state),
    otherHangsUp: () => {
      for (const hear of controls) {
        hear({ id: "7", from: "2", action: ECallConfigEventAction.callFinished });
      }
    },
  };
}

const ALWAYS = 1000;
type Call = Awaited<ReturnType<typeof answeredCall>>;

// Nothing may be reported at 29 seconds, and the end must be there by 31. With looks every 5
// seconds from the start, a phone heard for 12 seconds is last heard at the third look, as 12 is
// more than 10. At the fifth look 5 - 3 is no longer below 2, so the line counts as dead, not
// slow.
test.each<[what: string, hearsFor: number, end: (call: Call) => void, reports: string[]]>([
  ["too little comes through", ALWAYS, () => {}, ["slow", "failed"]],
  ["the other phone gives up first", ALWAYS, (call) => call.otherHangsUp(), ["slow", "failed"]],
  ["nothing ever comes", 0, () => {}, ["failed"]],
  ["the other phone dies on the way", 12, () => {}, ["failed"]],
  ["the person gives up", ALWAYS, ({ calls }) => calls.endCall(), ["hungUp"]],
])("a call that doesn't connect: %s", async (_, hearsFor, end, reports) => {
  const call = await answeredCall(hearsFor);
  await vi.advanceTimersByTimeAsync(29_000);
  expect(call.reports).toEqual([]);
  end(call);
  await vi.advanceTimersByTimeAsync(2000);
  expect(call.reports).toEqual(reports);
});

test("a running call that is lost tells of a slow line, and one that ends in order doesn't", async () => {
  const lost = await answeredCall(ALWAYS);
  lost.change("connected");
  await vi.advanceTimersByTimeAsync(60_000);
  lost.change("disconnected");
  await vi.advanceTimersByTimeAsync(31_000);
  expect(lost.reports).toEqual(["slow", "failed"]);

  const ended = await answeredCall(ALWAYS);
  ended.change("connected");
  await vi.advanceTimersByTimeAsync(60_000);
  ended.otherHangsUp();
  expect(ended.reports).toEqual(["hungUp"]);
});

test("a phone that has hung up looks for nobody, though the line goes with its last word", async () => {
  const call = await answeredCall(ALWAYS);
  call.change("connected");
  await vi.advanceTimersByTimeAsync(5000);
  call.calls.endCall();
  call.change("disconnected");
  await vi.advanceTimersByTimeAsync(5000);
  // An interval that was never cleared would still be counted here, as would a search begun by the
  // late "disconnected".
  expect(vi.getTimerCount()).toBe(0);
});

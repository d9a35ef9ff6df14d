/*
 * Plays absences of several lengths on an in-memory device under fake timers, and compares the
 * pages and modals before and after. The navigator and the modal host are the real ones, started
 * only once the device and the tables are in place. Four minutes away change nothing; six end what
 * rests on a proof.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { emitModalData, type SlotName } from "@/core/modals";
import { type NavigationRequest, navigationEmit } from "@/core/navigation";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { modalSlots, startModalHost } from "@/ui/shell/modals/modalHost";
import { rootStack, startNavigator } from "@/ui/shell/navigation/navigator";
import { wireViews } from ".";

vi.mock("@/ui/shell/keyboard");

const phone = createMemoryDevice();

beforeEach(() => {
  vi.useFakeTimers();
  installDevice(phone);
  wireViews();
  const stops = [startNavigator(), startModalHost()];
  onTestFinished(() => {
    for (const stop of stops) stop();
    vi.useRealTimers();
  });
});

function leaveFor(minutes: number): void {
  phone.setAppState("background");
  vi.advanceTimersByTime(minutes * 60_000);
  phone.setAppState("active");
}

function open(type: string, routeName: string): void {
  navigationEmit({ type, routeName } as NavigationRequest);
}

/**
 * The id goes with the name, so that a page replaced by a new one of the same name shows as a
 * change.
 */
const shown = () => ({
  routes: rootStack.get().map(({ id, name }) => `${name} ${id}`),
  modals: modalSlots.get().map(({ name }) => name),
});

test.each<[string, SlotName]>([
  ["loginNumberScreen", "ConfirmDeviceLogoutModel"],
  ["forgotPassword", "ChangePinAlert"],
  ["forgotPin", "ChangePin"],
])("what somebody has proven on %s is nobody's who comes back after long", (page, modal) => {
  open("reset", "initSelectionPage");
  open("push", page);
  open("push", "quickGuide");
  emitModalData(modal, true, {} as never);
  const { routes, modals } = shown();

  leaveFor(4);
  expect(shown()).toEqual({ routes, modals });
  leaveFor(6);
  // The first page keeps its id, the guide on top is gone, and the page beneath it is there again
  // under a new id, without what was done on it.
  expect(shown()).toEqual({ routes: [routes[0], expect.stringContaining(page)], modals: [] });
  expect(shown().routes[1]).not.toBe(routes[1]);
});

test("nor may whoever wakes a computer choose the decoy PIN for which its owner has typed his own", () => {
  emitModalData("DecoyPinModal", true, {} as never);
  // Here no timer advances: the background is merely dated six minutes back, as after a sleep in
  // which timers stood still.
  phone.setAppState("background", Date.now() - 6 * 60_000);
  phone.setAppState("active");
  expect(shown().modals).toEqual([]);
});

test("whoever reads his mail for long comes back to the page that waits for its code", () => {
  open("reset", "accountRecovery");
  navigationEmit({ type: "navigate", routeName: "email", params: { isForVerification: false } });
  const { routes } = shown();
  leaveFor(6);
  expect(shown().routes).toEqual(routes);
});

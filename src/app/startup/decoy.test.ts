/*
 * Takes one phone through its lock with the real PIN and with the decoy, and checks that both open
 * the list alike and that each comes back only to what was left under it. lockedPhone sets up a
 * guarded account, locks it and runs openBehindLock; the tests then enter PINs and read the root
 * stack. With a decoy, openBehindLock returns before it draws anything, so both PINs set out from
 * the same screen.
 */
import { openServer } from "@testing/phones/messenger";
import {
  DECOY_PIN,
  enter,
  load,
  openGuardedWith,
  PIN,
  switchOnDecoyPin,
} from "@testing/phones/security";
import { expect, onTestFinished, test, vi } from "vitest";

// Revealing the app draws, which Node can't.
vi.mock("../firstScreen", () => ({ revealApp() {}, async firstScreenShown() {} }));
vi.mock("@/ui/shell/keyboard");

async function lockedPhone({ hasDecoy = false, isStart = false }) {
  const ada = await openGuardedWith(await openServer(), async () => ({
    ...(await load()),
    ...(await import("@/ui/shell/navigation/navigator")),
    ...(await import("@/ui/shell/modals/modalHost")),
    ...(await import("@/core/modals")),
    ...(await import("@/core/navigation")),
    ...(await import("../views")),
    ...(await import("./listFirst")),
  }));
  if (hasDecoy) await switchOnDecoyPin(ada);
  ada.wireViews();
  onTestFinished(ada.startNavigator());
  // openBehindLock gives up while isMovedForward is true, so the phone has to look as it does at a
  // start.
  ada.globalState.isMovedForward = false;
  ada.checkSixDigit();
  // Entering the PIN once brings up the list. The lock that follows is then one that somebody
  // comes back to, not that of a start.
  if (!isStart) await ada.handlePinCallback(PIN);
  ada.checkSixDigit();
  await ada.openBehindLock();
  return { ada, screens: () => ada.rootStack.get().map(({ name }) => name) };
}

test.each([
  { pin: PIN, isStart: true },
  { pin: DECOY_PIN, isStart: true },
  { pin: PIN, isStart: false },
  { pin: DECOY_PIN, isStart: false },
])(
  "nobody tells a decoy PIN from the real one by its time: $pin waits for no clock (start: $isStart)",
  async ({ pin, isStart }) => {
    const { ada, screens } = await lockedPhone({ hasDecoy: true, isStart });
    // Drawn ahead, the real list would be there sooner than the empty one.
    expect(screens()).toEqual([isStart ? "intializing" : "messages"]);

    // Only setTimeout is faked and nothing moves it on, so a PIN that waited for such a timer
    // would never settle, and the test would time out.
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    expect(await ada.handlePinCallback(pin)).toEqual({ isAccepted: true });
    expect([screens(), ada.isConcealing()]).toEqual([["messages"], pin === DECOY_PIN]);
  },
);

test.each([
  [PIN, DECOY_PIN],
  [DECOY_PIN, PIN],
])(
  "whoever comes back with %s finds what he has left, and whoever types %s doesn't",
  async (pin, other) => {
    const { ada, screens } = await lockedPhone({ hasDecoy: true });
    onTestFinished(ada.startModalHost());
    const modals = () => ada.modalSlots.get().map(({ name }) => name);
    await ada.handlePinCallback(pin);
    ada.navigationEmit({ type: "navigate", routeName: ada.Screens.changeLanguage });
    ada.emitModalData(ada.EAllModals.CreateGroupModal, true, { isNewGroup: true });
    expect([await enter(ada, pin), screens(), modals()]).toEqual([
      true,
      ["messages", "changeLanguage"],
      ["CreateGroupModal"],
    ]);
    // The other PIN is accepted as well, but the stack shrinks from messages and changeLanguage to
    // messages alone, and the modal is gone.
    expect([await enter(ada, other), screens(), modals()]).toEqual([true, ["messages"], []]);
  },
);

// No PIN conceals here, so openBehindLock puts the list in place of the starting screen while the
// lock is still on. None has been entered.
test("an account without such a PIN finds its list ready", async () => {
  const { screens } = await lockedPhone({ isStart: true });
  expect(screens()).toEqual(["messages"]);
});

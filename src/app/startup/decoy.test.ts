import { openServer } from "@testing/phones/messenger";
import { DECOY_PIN, load, openGuardedWith, PIN, switchOnDecoyPin } from "@testing/phones/security";
import { expect, onTestFinished, test, vi } from "vitest";

// Revealing the app draws, which Node can't.
vi.mock("../firstScreen", () => ({ revealApp() {}, async firstScreenShown() {} }));

async function lockedPhone({ hasDecoy = false, isStart = false }) {
  const ada = await openGuardedWith(await openServer(), async () => ({
    ...(await load()),
    ...(await import("@/ui/shell/navigation/navigator")),
    ...(await import("../views")),
    ...(await import("./listFirst")),
  }));
  if (hasDecoy) await switchOnDecoyPin(ada);
  ada.wireViews();
  onTestFinished(ada.startNavigator());
  ada.globalState.isMovedForward = false;
  ada.checkSixDigit();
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

    vi.useFakeTimers({ toFake: ["setTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    expect(await ada.handlePinCallback(pin)).toEqual({ isAccepted: true });
    expect([screens(), ada.isConcealing()]).toEqual([["messages"], pin === DECOY_PIN]);
  },
);

test("an account without such a PIN finds its list ready", async () => {
  const { screens } = await lockedPhone({ isStart: true });
  expect(screens()).toEqual(["messages"]);
});

import { expect, test, vi } from "vitest";
import { onceHeld } from "./onceHeld";

function beBusy(ms: number): void {
  const until = performance.now() + ms;
  while (performance.now() < until);
}

test("a finger that moved on while the page was busy has held nothing", async () => {
  const [onMoved, onHeld] = [vi.fn(), vi.fn()];
  const callOff = onceHeld(20, onMoved);
  onceHeld(20, onHeld);
  beBusy(200);
  // The page hears of the move only now, after the time was up.
  setTimeout(callOff, 5);
  await vi.waitFor(() => expect(onHeld).toHaveBeenCalledOnce());
  expect(onMoved).not.toHaveBeenCalled();
});

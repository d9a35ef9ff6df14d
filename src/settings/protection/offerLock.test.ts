/*
 * Drives the lock offer on a simulated guarded phone, answering its alert first with a refusal and
 * then with consent. A last call checks that nothing is offered while the lock appears.
 */
import { eventually } from "@testing/phones/chatting";
import { openServer } from "@testing/phones/messenger";
import { enter, load, openGuardedWith, PIN } from "@testing/phones/security";
import { expect, test } from "vitest";

test("whoever sets a decoy PIN while none is asked for can have it asked for from now on", async () => {
  const ada = await openGuardedWith(await openServer(), async () => ({
    ...(await load()),
    ...(await import("@/core/alerts")),
    ...(await import("./offerLock")),
  }));
  await enter(ada, PIN, true);
  async function answer(text: string): Promise<void> {
    // Left pending on purpose: the offer settles only with the answer given below, so awaiting it
    // here would hang.
    const offered = ada.offerLockForDecoy();
    const [request] = ada.alertRequests.get();
    if (!request) throw new Error("Nothing was offered");
    ada.answerAlert(
      request,
      request.buttons.find((button) => button.text === text),
    );
    await offered;
    ada.checkSixDigit();
  }
  await answer("Not now");
  expect(ada.isAppLocked()).toBe(false);
  await answer("Ask every time");
  expect(ada.isAppLocked()).toBe(true);

  await ada.handlePinCallback(PIN);
  await ada.offerLockForDecoy();
  await eventually(ada.alerts).toEqual([]);
});

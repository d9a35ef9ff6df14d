/*
 * Switches accounts while setProtection is still saving, and checks that the choice lands in the
 * first account's unsent notes and not in the second account's record.
 */
import { makeCurrent } from "@testing/phones/accounts";
import { openServer } from "@testing/phones/messenger";
import { register } from "@testing/phones/registration";
import { load, openGuardedWith } from "@testing/phones/security";
import { expect, test } from "vitest";

test("a protection that is saved while the account is switched stays with the one that chose it", async () => {
  const ada = await openGuardedWith(await openServer(), async () => ({
    ...(await load()),
    ...(await import("./protections")),
  }));
  const cleo = await register(ada, { userName: "Cleo" });
  await makeCurrent(ada, ada);

  const saved = ada.setProtection("stealthWipeout", true);
  // setProtection has already read its account and waits at its first save, so its later
  // comparison with the current account fails and leaves the record alone.
  ada.globalState.currentUser = cleo.userNumber;
  await ada.corvelService.init();
  await saved;

  expect(ada.corvelService.get().userNumber).toBe(cleo.userNumber);
  expect(ada.corvelService.get().stealthWipeout).toBeFalsy();
  expect(ada.unsentProtections(ada.userNumber)).toEqual({ stealthWipeout: true });
  expect(ada.unsentProtections(cleo.userNumber)).toEqual({});
});

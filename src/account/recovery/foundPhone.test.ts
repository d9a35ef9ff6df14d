/** Somebody has found Ada's locked phone, and knows the password that she has chosen, but not her PIN. */
import { ok } from "@testing/phones/accounts";
import { openServer } from "@testing/phones/messenger";
import { load as loadGuarded, openGuardedWith } from "@testing/phones/security";
import { dropRequests } from "@testing/phones/signIn";
import { expect, test } from "vitest";
import { typed } from "@/core/typed";
import { createHash, passwordDigest } from "@/wire/digest";

const NEW_PIN = typed("7931");
const ADDRESS = "ada@example.org";

const load = async () => ({
  ...(await loadGuarded()),
  ...(await import("@/account/changePin/savePin")),
  ...(await import("@/account/quickLogin/authenticateUser")),
  ...(await import("@/account/twoStep/codes")),
  ...(await import("@/account/verifyPin/checkPin")),
  ...(await import("@/app/startup/startRoute")),
  ...(await import("@/core/appLock")),
});

async function foundPhone() {
  const server = await openServer();
  const ada = await openGuardedWith(server, load);
  const { userNumber } = ada;
  const password = await passwordDigest(userNumber, "correct horse 1");
  await ok(ada.apiService.changePassword({ Password: password }));
  server.store.accounts.update(userNumber, { twoStepEmail: ADDRESS });
  const twoStep = { isEnabledTwoFactor: true, is2FAVerified: true, email: ADDRESS };
  await ada.corvelService.set({ password, isPsdChange: true, ...twoStep });
  await ada.dbService.addRemeberAccount(ada.corvelService.get());
  const recovery = {
    userNumber,
    recoveryMeta: { type: "password", meta: password, code: "" },
  } as const;

  return { server, ada, recovery };
}

test.each(["comes", "is lost"])(
  "a PIN that replaces a forgotten one at the lock opens nothing before the mailed code, if its answer %s",
  async (answer) => {
    const { ada, recovery } = await foundPhone();
    ada.demandPin();
    ada.globalState.isMovedForward = true;
    const mend = answer === "is lost" ? dropRequests("POST users/changepin", "back") : () => {};
    await ada.savePin(NEW_PIN, recovery.recoveryMeta).catch(() => {});
    mend();
    await ada.handlePinCallback(NEW_PIN);
    expect(ada.mayShowChats()).toBe(false);
    expect(ada.navigations.at(-1)).toMatchObject({ routeName: "twoFactorVerification" });

    // Nor without a line, at the next start.
    await ada.goOffline();
    const later = await ada.restart();
    const record = await later.corvelService.init();
    expect(later.mayShowChats()).toBe(false);
    expect(later.startRouteOf(record, false)).toMatchObject({ routeName: "twoFactorVerification" });
  },
);

test("nor does one that is chosen on the login page, in a quick login", async () => {
  const { ada, recovery } = await foundPhone();
  const { userNumber } = ada;
  ada.demandPin();
  await ada.signoutProcess();
  await ada.resetPin(NEW_PIN, recovery);
  await ada.authenticateUser({ ...(await ada.dbService.getRememberAccount(userNumber)) });
  await ada.checkPin(NEW_PIN, "signIn");
  expect(ada.mayShowChats()).toBe(false);
  expect(ada.navigations.at(-1)).toMatchObject({ routeName: "twoFactorVerification" });
});

test("its owner gives the code, and is in", async () => {
  const { server, ada, recovery } = await foundPhone();
  ada.demandPin();
  await ada.savePin(NEW_PIN, recovery.recoveryMeta);
  await ada.handlePinCallback(NEW_PIN);
  await ada.mailSignInCode();
  expect(await ada.passSecondStep(await server.lastMailedCode(), false)).toEqual({ kind: "ok" });
  expect(ada.mayShowChats()).toBe(true);
  await ok(ada.apiService.verifyPin({ pin: await createHash(NEW_PIN) }));
});

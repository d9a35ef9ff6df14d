/*
 * Takes one phone through the life of its passkeys, with a virtual fingerprint reader steered over
 * a WebAuthn session. Unlocking by finger is switched on, a misread finger sends the owner to the
 * PIN, a second passkey takes over from the first, and after logging out the account is found
 * again by finger. Each step starts from the credentials and switches the step before has left, so
 * the order matters.
 */
import { expect, test } from "vitest";
import { openWorld } from "../harness";
import { enterPin, frontScreen, register, unlock } from "../steps/accounts";
import { giveFingerprintReader } from "../steps/fingerprint";
import { dismiss, openSetting } from "../steps/settings";
import { confirmSignOut } from "../steps/signIn";

test("whoever isn’t recognised comes in by the PIN, and makes a new passkey in the settings", async () => {
  const phone = await (await openWorld()).phone("phone-a");
  await register(phone, "Ada");
  const { session, authenticatorId } = await giveFingerprintReader(phone);
  // Asks the reader, not the app, so the counts below show what was really created.
  const passkeys = async () =>
    (await session.send("WebAuthn.getCredentials", { authenticatorId })).credentials;

  await openSetting(phone, "Fingerprint unlock");
  const appUnlock = phone.page.getByRole("switch", { name: "Opening Yarvo" });
  await appUnlock.click();
  // The switch moves at once, and holds only when its owner was recognised.
  await expect.poll(async () => (await passkeys()).length).toBe(1);
  expect(await appUnlock.getAttribute("aria-checked")).toBe("true");
  const gate = phone.page.getByTestId("biometricGate");
  // Waits for the gate while the app is still hidden, so it is up before anybody sees the page
  // again.
  const comeBack = async () => {
    await phone.hide();
    await gate.waitFor();
    await phone.bringBack();
  };
  await comeBack();
  await gate.waitFor({ state: "detached" });
  await unlock(phone);

  // Taken while there is one passkey; once there are two, the old one couldn't be told apart so
  // simply.
  const [old] = await passkeys();
  // Stays in force until it is called again: the reader goes on answering, but without confirming
  // that it verified its user.
  const misread = (isBadUV: boolean) =>
    session.send("WebAuthn.setResponseOverrideBits", { authenticatorId, isBadUV });
  await misread(true);
  await comeBack();
  await phone.tap("Use your PIN");
  await unlock(phone);
  // That its owner was recognised on this page is of no use to whoever has the phone now.
  await appUnlock.click();
  await phone.tap("Yes");
  await dismiss(phone, "This phone didn’t recognise you", "Use your PIN");
  await enterPin(phone);
  // Has to come before the new set-up, which needs a finger that is recognised.
  await misread(false);
  await phone.tap("Set up again");
  await expect.poll(async () => (await passkeys()).length).toBe(2);
  // With the first passkey gone from the reader, the next return can succeed only by the second.
  await session.send("WebAuthn.removeCredential", {
    authenticatorId,
    credentialId: old?.credentialId ?? "",
  });
  await comeBack();
  await gate.waitFor({ state: "detached" });
  await unlock(phone);

  // The finger also finds the account, for which the phone then asks the PIN.
  const login = phone.page.getByRole("switch", { name: "Logging in" });
  await login.click();
  await expect.poll(() => login.getAttribute("aria-checked")).toBe("true");
  await appUnlock.click();
  await phone.tap("Yes");
  await expect.poll(() => appUnlock.getAttribute("aria-checked")).toBe("false");
  await phone.tap("Back");
  await openSetting(phone, "Log out");
  await phone.page.getByTestId("modal_SignoutModal").getByText("Log out", { exact: true }).click();
  await confirmSignOut(phone);
  await phone.tap("Other accounts");
  await enterPin(phone);
  await frontScreen(phone, "messages").waitFor();
});

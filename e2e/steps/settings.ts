import type { Locator } from "playwright-core";
import type { Phone } from "../harness/phone";
import { enterPin, frontScreen, unlock } from "./accounts";

export const settingsList = (phone: Phone) => phone.page.getByTestId("settingsList");

export const settingRow = (phone: Phone, name: string): Locator =>
  settingsList(phone).getByRole("button", { name: new RegExp(`^${name}`) });

export async function openSettings(phone: Phone): Promise<void> {
  await phone.page.getByTestId("tab_Settings").click();
  await settingsList(phone).waitFor();
}

export async function openSetting(phone: Phone, name: string): Promise<void> {
  await openSettings(phone);
  await settingRow(phone, name).click();
}

/** Answers the alert that says so, and waits until it has gone. */
export async function dismiss(phone: Phone, text: string | RegExp, answer = "OK"): Promise<void> {
  const alert = phone.page.getByRole("alertdialog").filter({ hasText: text });
  await alert.getByRole("button", { name: answer, exact: true }).click();
  await alert.waitFor({ state: "detached" });
}

/** Ends on the page of the decoy PIN. On a phone without a lock, declines the offer of one. */
export async function setDecoyPin(phone: Phone, pin: string): Promise<void> {
  await openSetting(phone, "Decoy PIN");
  await phone.page.getByRole("switch", { name: "Decoy PIN" }).click();
  for (const question of ["Choose a decoy PIN", "Confirm your decoy PIN"]) {
    await phone.sees(question);
    await enterPin(phone, pin);
  }
  await phone.sees("Change decoy PIN");
  await phone.page.getByTestId("modal_DecoyPinModal").waitFor({ state: "detached" });
  const offer = phone.page.getByRole("alertdialog").getByRole("button", { name: "Not now" });
  if (await offer.isVisible()) await offer.click();
}

/** Leaves the app for another one, and comes back through the lock. */
export async function returnWith(phone: Phone, pin: string): Promise<void> {
  await phone.hide();
  await phone.bringBack();
  await unlock(phone, pin);
}

/** From the settings to the PIN page of another account that the phone remembers. */
export async function switchAccount(phone: Phone, name: string): Promise<void> {
  await openSetting(phone, "Switch account");
  const accounts = phone.page.getByTestId("modal_SlideUpPanel").getByRole("listitem");
  await accounts.filter({ hasText: name }).getByRole("button").first().click();
  await frontScreen(phone, "verifyPin").waitFor();
}

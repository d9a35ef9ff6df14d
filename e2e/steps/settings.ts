import type { Locator } from "playwright-core";
import type { Phone } from "../harness/phone";
import { unlock } from "./accounts";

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

/** Reads an alert and sends it away. */
export async function dismiss(phone: Phone, text: string): Promise<void> {
  const alert = phone.page.getByRole("alertdialog").filter({ hasText: text });
  await alert.getByRole("button", { name: "OK" }).click();
  await phone.noLongerSees(text);
}

/** Leaves the app for another one, and comes back through the lock. */
export async function returnWith(phone: Phone, pin: string): Promise<void> {
  await phone.hide();
  await phone.bringBack();
  await unlock(phone, pin);
}

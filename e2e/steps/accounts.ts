import type { Locator, Request } from "playwright-core";
import type { Phone } from "../harness/phone";

export const PIN = "2580";

export function frontScreen(phone: Phone, route: string): Locator {
  return phone.page.locator(`[data-route="${route}"][data-position="front"]`);
}

/** Types on the number pad that can be reached. */
export async function enterPin(phone: Phone, pin = PIN): Promise<void> {
  const pad = phone.page.locator(
    'fieldset[aria-label]:not([inert] *, [aria-hidden="true"] *, [data-resting])',
  );
  await pad.getByRole("button", { name: "0", exact: true }).waitFor();
  await phone.page.keyboard.type(pin);
}

/** The pad says so under the dots, and takes no digit that comes right behind the PIN. */
export async function seeWrongPin(phone: Phone, words = "Wrong PIN."): Promise<void> {
  await phone.page.getByTestId("defaultPinInnerComponent_Text_2").getByText(words).waitFor();
  await phone.page.waitForTimeout(1000);
}

/** From the start page to the page that asks for a PIN. */
export async function chooseName(phone: Phone, name: string): Promise<void> {
  await phone.tap("Create account");
  await phone.page.getByRole("textbox", { name: "Choose a screen name" }).fill(name);
  await phone.tap("Next");
}

export const isRegistration = (request: Request) => request.url().endsWith("/users/register");

/** From the start page to the chat list, without a picture. Resolves with the new number. */
export async function register(phone: Phone, name: string, pin = PIN): Promise<string> {
  await chooseName(phone, name);
  if (pin.length === 6) await phone.tap(/^Use a 6-digit PIN/);
  await phone.sees(`Choose a ${pin.length}-digit PIN`);
  await enterPin(phone, pin);
  await phone.sees("Confirm your PIN");
  await Promise.all([phone.page.waitForRequest(isRegistration), enterPin(phone, pin)]);
  await frontScreen(phone, "avatarScreen").getByRole("button", { name: "Next" }).click();
  await frontScreen(phone, "messages").waitFor();
  const shown = await phone.page.getByTestId("accountSwitch").locator(".quon").textContent();
  return shown?.replace(/\D/g, "") ?? "";
}

/** Sets the lock's don't-ask switch, by default so that the next return asks for the PIN again. */
export async function unlock(phone: Phone, pin = PIN, dontAsk = false): Promise<void> {
  const lock = phone.page.getByTestId("pinComponent_View_1");
  await lock.getByRole("switch").setChecked(dontAsk);
  await enterPin(phone, pin);
  await lock.waitFor({ state: "detached" });
}

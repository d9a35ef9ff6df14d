import type { Phone } from "../harness/phone";
import { enterPin, frontScreen, PIN } from "./accounts";

const loginScreen = (phone: Phone) => frontScreen(phone, "loginNumberScreen");

export const deviceQuestion = (phone: Phone) =>
  phone.page.getByTestId("modal_ConfirmDeviceLogoutModel");

/** From the start page, or the list of accounts, to the answer about the Quon. */
export async function enterQuon(phone: Phone, number: string): Promise<void> {
  await phone.tap("Log in");
  await loginScreen(phone).getByRole("textbox", { name: "Quon" }).fill(number);
  await phone.tap("Continue");
}

/** From the start page to `landing`, taking the account over if another phone holds it. */
export async function signIn(
  phone: Phone,
  number: string,
  pin = PIN,
  landing = "messages",
): Promise<void> {
  await enterQuon(phone, number);
  await enterPin(phone, pin);
  const home = frontScreen(phone, landing);
  await home.or(deviceQuestion(phone)).waitFor();
  // Not "no home": a lock may have covered that again.
  if (await deviceQuestion(phone).isVisible()) await phone.tap("Confirm");
  await home.waitFor();
}

/** Answers the question that follows any press on "Log out". */
export async function confirmSignOut(phone: Phone): Promise<void> {
  await phone.page.getByRole("alertdialog").getByRole("button", { name: "Log out" }).click();
  await frontScreen(phone, "initSelectionPage").waitFor();
}

/** By way of the lock, so the PIN mustn't be set to be skipped. Ends on the start page. */
export async function signOut(phone: Phone): Promise<void> {
  await phone.hide();
  await phone.bringBack();
  await phone.page.getByTestId("pinComponent_View_1").getByText("Log out").click();
  await confirmSignOut(phone);
}

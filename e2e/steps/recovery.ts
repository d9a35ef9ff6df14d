/*
 * Drives account recovery through the app's screens, first to set up proofs and later to use them.
 * The set-up steps and `addPassword` start in the settings and end on the messages screen. The
 * proofs by questions, phrase and email type the same constants as the set-up did, so the two
 * sides match. `chooseNewPin` or `chooseNewPassword` takes over once a proof is given.
 */
import type { Locator } from "playwright-core";
import type { Phone, World } from "../harness";
import { enterPin, frontScreen } from "./accounts";
import { openSetting } from "./settings";

export const ANSWERS = ["Biscuit", "Mrs Okafor", "Elm Row"];
export const PHRASE = "seven quiet herons by the canal";
export const EMAIL = "ada@example.org";

/** The one of this name that can be reached. */
const field = ({ page }: Phone, name: string): Locator =>
  page.getByRole("textbox", { name, exact: true });

export const recoveryOptions = (phone: Phone) => frontScreen(phone, "accountRecovery");

/**
 * The PIN is entered after the option is pressed, so callers go on in the option itself.
 */
async function openOption(phone: Phone, name: string): Promise<void> {
  await openSetting(phone, "Account recovery");
  await recoveryOptions(phone).getByRole("button", { name }).click();
  await enterPin(phone);
}

async function leaveOptions(phone: Phone): Promise<void> {
  await recoveryOptions(phone).getByTestId("back").click();
  await frontScreen(phone, "messages").waitFor();
}

export async function typePhrase(phone: Phone, phrase = PHRASE): Promise<void> {
  await field(phone, "Your private phrase").fill(phrase);
}

// Setting up: from the settings, and back to them.

export async function setUpQuestions(phone: Phone): Promise<void> {
  await openOption(phone, "Security questions");
  const list = phone.page.getByTestId("modal_QuestionsModal");
  for (const [index, answer] of ANSWERS.entries()) {
    await phone.tap("Choose a question");
    // The list is opened afresh for each answer, and `index` moves on with it: "Biscuit" takes the
    // first question, "Mrs Okafor" the second, "Elm Row" the third. Buttons whose names don't end
    // in a question mark are passed over.
    await list.getByRole("button", { name: /\?$/ }).nth(index).click();
    await field(phone, "Your answer").fill(answer);
    await phone.tap("Continue");
  }
  await leaveOptions(phone);
}

export async function setUpPhrase(phone: Phone): Promise<void> {
  await openOption(phone, "Private phrase");
  await typePhrase(phone);
  await field(phone, "A hint, if you like").fill("birds");
  await phone.tap("Next");
  await leaveOptions(phone);
}

export async function setUpEmail(phone: Phone, { server }: World): Promise<void> {
  await openOption(phone, "Email");
  await field(phone, "Email address").fill(EMAIL);
  await phone.tap("Done");
  // Asked for before this notice, the server's last code could be missing or belong to an earlier
  // mail.
  await phone.sees("Check your email");
  await field(phone, "Code").fill(await server.lastMailedCode());
  await leaveOptions(phone);
}

export async function addPassword(phone: Phone, password: string): Promise<void> {
  await openSetting(phone, "Add password");
  await enterPin(phone);
  await field(phone, "New password").fill(password);
  await field(phone, "New password again").fill(password);
  await phone.tap("Save");
  await phone.tap("OK");
  await frontScreen(phone, "messages").waitFor();
}

// Proving: from the list of proofs to the page for the new secret.

export async function proveByQuestions(phone: Phone, answers = ANSWERS): Promise<void> {
  // `answers` must keep the order of the questions, since each one goes to whichever question is
  // in front.
  await phone.tap("Security questions");
  for (const answer of answers) {
    await field(phone, "Your answer").fill(answer);
    await phone.tap("Continue");
  }
}

export async function proveByPhrase(phone: Phone): Promise<void> {
  await phone.tap("Private phrase");
  // This is the hint that `setUpPhrase` typed, so a phrase set up with another one would stop
  // here.
  await phone.sees("Hint: birds");
  await typePhrase(phone);
  await phone.tap("Continue");
}

export async function proveByPassword(phone: Phone, password: string): Promise<void> {
  await phone.tap("Password");
  await field(phone, "Current password").fill(password);
  await phone.tap("Continue");
}

export async function askForCode(phone: Phone): Promise<void> {
  await phone.tap("Email");
  await field(phone, "Email address").fill(EMAIL);
  await phone.tap("Done");
  await phone.sees("Check your email");
}

export async function enterCode(phone: Phone, { server }: World): Promise<void> {
  await field(phone, "Code").fill(await server.lastMailedCode());
}

// New secrets.

export async function chooseNewPin(phone: Phone, pin: string): Promise<void> {
  await phone.sees("Choose a new PIN");
  await enterPin(phone, pin);
  // The same PIN goes in twice, and without this wait the second entry could land on the first
  // page.
  await phone.sees("Confirm your new PIN");
  await enterPin(phone, pin);
  await phone.sees("Your PIN has been changed.");
  await phone.tap("OK");
  // What led here has a way back of its own, as long as it still slides out.
  await phone.page.locator('[data-position="leaving"]').waitFor({ state: "detached" });
}

export async function chooseNewPassword(phone: Phone, password: string): Promise<void> {
  await phone.sees("Create a new password");
  await field(phone, "New password").fill(password);
  await field(phone, "New password again").fill(password);
  // Nothing is awaited after the press, so callers wait for what comes next themselves.
  await phone.tap("Continue");
}

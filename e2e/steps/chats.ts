import type { Locator } from "playwright-core";
import type { Phone } from "../harness/phone";
import { enterPin, frontScreen } from "./accounts";

/** The open chat, of two people or of a group. */
export const chatScreen = (phone: Phone) =>
  frontScreen(phone, "chat").or(frontScreen(phone, "groupChat"));

export function messageField(phone: Phone): Locator {
  return chatScreen(phone).getByRole("textbox", { name: "Message" });
}

/** After a tap that opens a chat: a new account's first one comes behind a caution. */
export async function enterChat(phone: Phone): Promise<void> {
  const list = chatScreen(phone).getByTestId("chatList");
  const confirm = frontScreen(phone, "QuonCaution").getByRole("button", { name: "Confirm" });
  await list.or(confirm).waitFor();
  if (await confirm.isVisible()) await confirm.click();
  await list.waitFor();
}

/** From any tab of the home screen. */
export async function openChat(phone: Phone, name: string): Promise<void> {
  await phone.page.getByTestId("tab_messages").click();
  const row = frontScreen(phone, "messages").getByRole("button", { name: new RegExp(`^${name}`) });
  await row.filter({ visible: true }).first().click();
  await enterChat(phone);
}

export async function leaveChat(phone: Phone): Promise<void> {
  await chatScreen(phone).getByRole("button", { name: /^Back/ }).click();
  await frontScreen(phone, "messages").waitFor();
}

/** From the open chat to its partner's profile. */
export async function openProfile(phone: Phone): Promise<Locator> {
  await chatScreen(phone).getByTestId("chatHeader_View_4").click();
  const profile = frontScreen(phone, "chatViewDetails");
  await profile.waitFor();
  return profile;
}

/** Back to whatever the profile was opened from. */
export async function leaveProfile(phone: Phone): Promise<void> {
  const profile = frontScreen(phone, "chatViewDetails");
  await profile.getByRole("button", { name: "Back" }).click();
  await profile.waitFor({ state: "detached" });
}

/** In the open chat, where it then holds for both. Off it goes only for the PIN. */
export async function switchOfflineLock(phone: Phone, isOn = true): Promise<void> {
  const profile = await openProfile(phone);
  await profile.getByRole("button", { name: "Offline lock" }).click();
  await phone.page.getByRole("switch", { name: "Offline lock" }).click();
  await phone.tap("Save");
  if (!isOn) await enterPin(phone);
  await leaveProfile(phone);
}

/**
 * Presses the next banner, or a button in it, as soon as a finger could. Begin it before what brings the
 * banner: that stays for four seconds, in which a busy machine may not get round to a press from outside.
 */
export function tapBanner({ page }: Phone, label?: string): Promise<void> {
  return page.evaluate(async (name) => {
    const button = name ? `[aria-label="${name}"]` : "button";
    for (;;) {
      await new Promise(requestAnimationFrame);
      const element = document.querySelector<HTMLElement>(
        `[data-testid="messageBanner"] ${button}`,
      );
      const { x, y, width, height } = element?.getBoundingClientRect() ?? new DOMRect();
      if (!element?.contains(document.elementFromPoint(x + width / 2, y + height / 2))) continue;
      element.click();
      return;
    }
  }, label);
}

/** Every message that is drawn, oldest first. */
export function messageRows(phone: Phone): Locator {
  return chatScreen(phone).getByTestId("messageRow");
}

/** The newest message that holds the text, a quote of it included. */
export function messageRow(phone: Phone, text: string): Locator {
  return messageRows(phone).filter({ hasText: text }).last();
}

/** The same, once the message is stored, and can be touched. */
export function storedRow(phone: Phone, text: string): Locator {
  return messageRow(phone, text).and(phone.page.locator(":not([inert])"));
}

/** Writes into the open chat, and waits until the message is stored. */
export async function write(phone: Phone, text: string): Promise<void> {
  await messageField(phone).fill(text);
  await chatScreen(phone).getByRole("button", { name: "Send", exact: true }).click();
  await storedRow(phone, text).waitFor();
}

/** Which of the texts the open chat shows, in its order, repeated if it repeats them. */
export async function shownTexts(phone: Phone, among: readonly string[]): Promise<string[]> {
  const rows = await messageRows(phone).allTextContents();
  return rows.flatMap((row) => among.filter((text) => row.includes(text)));
}

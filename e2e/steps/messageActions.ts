import type { Locator } from "playwright-core";
import type { Phone } from "../harness/phone";
import { messageRows } from "./chats";
import { restingBox } from "./gestures";

const INSET = 16;

/** The oldest bubble that holds the text: the message itself, not a quote of it. */
export function bubble(phone: Phone, text: string): Locator {
  return messageRows(phone).getByRole("group").filter({ hasText: text }).first();
}

export function overlay(phone: Phone): Locator {
  return phone.page.getByTestId("messageOverlay");
}

/** Holds a finger on the bubble until its menu is there. */
export async function holdMessage(phone: Phone, text: string): Promise<void> {
  const box = await restingBox(bubble(phone, text));
  const finger = await phone.page.context().newCDPSession(phone.page);
  // A long bubble reaches under the header or the composer: touch it nearest the screen's middle.
  const middle = await phone.page.evaluate(() => innerHeight / 2);
  const y = Math.min(Math.max(middle, box.y + INSET), box.y + box.height - INSET);
  const touchPoints = [{ x: box.x + box.width / 2, y }];
  await finger.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints });
  await overlay(phone).getByRole("menu").waitFor();
  await finger.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  await finger.detach();
}

async function pickFromOverlay(phone: Phone, text: string, control: Locator): Promise<void> {
  await bubble(phone, text).click({ button: "right" });
  await control.click();
  await overlay(phone).waitFor({ state: "detached" });
}

export function chooseAction(phone: Phone, text: string, name: string): Promise<void> {
  return pickFromOverlay(phone, text, overlay(phone).getByRole("menuitem", { name }));
}

export function react(phone: Phone, text: string, name: string): Promise<void> {
  return pickFromOverlay(phone, text, overlay(phone).getByRole("button", { name, exact: true }));
}

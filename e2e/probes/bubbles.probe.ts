/*
 * Sends a disappearing text, without waiting for its sent promise.
 */
import { sendText } from "@/messaging/send/text";

export async function sendDisappearing(to: string, text: string, seconds: number): Promise<void> {
  await sendText({ to, text, disappearsAfter: seconds });
}

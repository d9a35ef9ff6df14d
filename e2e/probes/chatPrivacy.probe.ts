// Imported on demand: the app's floors need the device, which the app installs.

/** Many at once, and with any timer: the picker's shortest is half a minute. */
export async function sendTexts(to: string, texts: string[], seconds = 0) {
  const { sendText } = await import("@/messaging/send/text");
  for (const text of texts) await (await sendText({ to, text, disappearsAfter: seconds })).sent;
}

/** The stored disappearing texts of a chat, and those of them whose clock runs. */
export async function disappearing(partner: string) {
  const { dbService } = await import("@/db");
  const { createChatID } = await import("@/messaging/friends/lookup");
  const rows = await dbService.getMessagebyChatId(createChatID(partner));
  const held = rows.filter(({ type, duration }) => type === "text" && duration > 0);
  const running = held.filter(({ bubbleMessageAddedTime }) => bubbleMessageAddedTime !== "");
  return { held: held.length, running: running.map(({ content }) => content) };
}

export async function blockUponScreenshot(partner: string): Promise<void> {
  const { dbService } = await import("@/db");
  const { createChatID } = await import("@/messaging/friends/lookup");
  const { applyBlockUponSsToConversation } = await import("@/messaging/control/locks/chatLocks");
  await dbService.saveBlockUponSsNumbers([partner]);
  await applyBlockUponSsToConversation(createChatID(partner), partner);
}

/** Plays a screenshot, since no browser reports one. */
export async function takeScreenshot(): Promise<void> {
  const { EListners } = await import("@/core/channels");
  const { emitLocalEvent } = await import("@/core/events");
  emitLocalEvent(EListners.ScreenshotTaken);
}

// Imported on demand: the app's floors need the device, which the app installs.

/** Opens the chat with anybody, as a tapped banner or a looked-up number does. */
export async function openChatWith(userNumber: string): Promise<void> {
  const { createChatID, getFriendFromNativeSettings } = await import("@/messaging/friends/lookup");
  const { openQuickChat } = await import("@/services/chat/opening");
  const partner = await getFriendFromNativeSettings(userNumber);
  // Not awaited: a first chat waits behind a caution that the test has yet to confirm.
  void openQuickChat(createChatID(userNumber), partner);
}

/** Waits for the words, which are stored a moment after they were typed. */
export async function settingsStored(words = ""): Promise<void> {
  const { device } = await import("@/device");
  while (!JSON.stringify(device.settings.getMultipleSettings([])).includes(words)) {
    await new Promise(requestAnimationFrame);
  }
  await device.settings.flush();
}

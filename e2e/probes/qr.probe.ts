// Imported on demand: the app's floors need the device, which the app installs.

/** Gives the account a new key pair, and tells its friends. */
export async function changeKey(): Promise<void> {
  const { initKeyChangeProcessV2 } = await import("@/messaging/keys/rotation");
  await initKeyChangeProcessV2();
}

/** What the two phones of a chat compare. */
export async function sharedDigits(partner: string): Promise<string> {
  const { getAndFormatSharedKeyByNumber } = await import("@/messaging/keys/verification");
  return (await getAndFormatSharedKeyByNumber(partner)).keyInDecimal;
}

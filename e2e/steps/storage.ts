import type { Phone } from "../harness";

/** Leaves the app so many bytes in all, those that it has taken included. Without a number it has its usual room again. */
export async function limitStorage(phone: Phone, quotaSize?: number): Promise<void> {
  const browser = await phone.page.context().newCDPSession(phone.page);
  await browser.send("Storage.overrideQuotaForOrigin", { origin: phone.origin, quotaSize });
}

/** How many bytes the app has stored. */
export async function usedBytes(phone: Phone): Promise<number> {
  const browser = await phone.page.context().newCDPSession(phone.page);
  return (await browser.send("Storage.getUsageAndQuota", { origin: phone.origin })).usage;
}

/** Leaves the app room for so many bytes more. */
export async function leaveRoom(phone: Phone, bytes: number): Promise<void> {
  await limitStorage(phone, (await usedBytes(phone)) + bytes);
}

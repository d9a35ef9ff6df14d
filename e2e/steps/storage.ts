import type { Phone } from "../harness";

/** Leaves the app so many bytes in all, those that it has taken included. Without a number it has its usual room again. */
export async function limitStorage(phone: Phone, quotaSize?: number): Promise<void> {
  const browser = await phone.page.context().newCDPSession(phone.page);
  await browser.send("Storage.overrideQuotaForOrigin", { origin: phone.origin, quotaSize });
}

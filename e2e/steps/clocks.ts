import type { Phone } from "../harness/phone";

/** However slow the machine, what disappears by the phones' clocks doesn't before the steps are done. */
export async function whileClocksStand(
  phones: readonly Phone[],
  steps: () => Promise<unknown>,
): Promise<void> {
  const stopped = await Promise.all(
    phones.map(({ page }) =>
      page.evaluateHandle(() => {
        const { now } = Date;
        const time = now();
        Date.now = () => time;
        return () => Object.assign(Date, { now });
      }),
    ),
  );
  await steps();
  await Promise.all(stopped.map((clock) => clock.evaluate((goOn) => void goOn())));
}

/** The phone's clock is ahead by so many minutes during the step. */
export async function whileLater(
  { page }: Phone,
  minutes: number,
  step: () => Promise<unknown>,
): Promise<void> {
  const ahead = await page.evaluateHandle((by) => {
    const { now } = Date;
    Date.now = () => now() + by;
    return () => Object.assign(Date, { now });
  }, minutes * 60_000);
  await step();
  await ahead.evaluate((goBack) => void goBack());
}

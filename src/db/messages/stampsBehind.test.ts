/*
 * Checks that queued events stamped while the clock ran behind move forward together once it is
 * put right. Both are read back and their stamps compared with exact values, so a changed gap or
 * order fails.
 */
import { ME, withFreshDatabase } from "@testing/database";
import { CHAT } from "@testing/messages";
import { expect, onTestFinished, test, vi } from "vitest";
import { setClock } from "@/core/time/serverClock";
import { dbService } from "@/db";
import { EConvoType } from "@/wire/enums";

const HOUR_MS = 3_600_000;

withFreshDatabase();

test("a mute and its end keep their order, though the clock is set right by an hour before they leave", async () => {
  const now = Date.now();
  const clock = vi.spyOn(Date, "now").mockReturnValue(now);
  onTestFinished(() => clock.mockRestore());
  const fields = { eventName: "a", eventFor: ME, hasCallback: false, dateAdded: now };
  // The second stamp lies 2 ms past its `dateAdded`. Integer division by 1000 drops that lead, so
  // both move by the full 3,600,000 ms.
  for (const [type, chosenAt] of [
    [EConvoType.MUTE, now],
    [EConvoType.UNMUTE, now + 2],
  ] as const) {
    const eventData = JSON.stringify({ type, chatId: CHAT, chosenAt });
    await dbService.addPendingsocketEvents({ ...fields, eventData });
  }
  setClock(now + HOUR_MS, now);
  await dbService.mendStampsBehind();
  const waiting = await dbService.getPendingSocketEvents(ME);
  const stamps = waiting.map(({ eventData }) => JSON.parse(eventData).chosenAt);
  expect(stamps).toEqual([now + HOUR_MS, now + HOUR_MS + 2]);
});

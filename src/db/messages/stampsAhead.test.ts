/*
 * Checks that mending after the clock ran ahead pulls stamps back and leaves unrelated queued
 * events alone. Each test fakes `Date.now`, writes while it reads too late, then mends and reads
 * the result back. The fake is undone when a test finishes, so it can't reach the next one.
 */
import { ME, withFreshDatabase } from "@testing/database";
import { at, CHAT } from "@testing/messages";
import { expect, onTestFinished, test, vi } from "vitest";
import { setClock } from "@/core/time/serverClock";
import { dbService } from "@/db";
import { findProtection, protect } from "../conversations/protections";

withFreshDatabase();

test("a protection that was chosen while the clock ran ahead goes with a later erasure", async () => {
  const clock = vi.spyOn(Date, "now").mockReturnValue(Number(at(900_000)));
  onTestFinished(() => clock.mockRestore());
  await protect(CHAT, "voiceFilter", "deep", ME);
  clock.mockReturnValue(Number(at(100)));
  // Caps the stamp at the new now, `at(100)`, so the erasure up to `at(200)` covers it.
  await dbService.mendStampsAhead(ME);
  expect(await findProtection(CHAT, "voiceFilter", ME)).toBe("deep");
  await dbService.eraseChatUpTo(CHAT, { upTo: Number(at(200)) }, ME);
  expect(await findProtection(CHAT, "voiceFilter", ME)).toBeUndefined();
});

test("what waits to be sent stays whole where chats were opened again that a clock ahead had closed", async () => {
  const now = Date.now();
  const clock = vi.spyOn(Date, "now").mockReturnValue(now + 172_800_000);
  onTestFinished(() => clock.mockRestore());
  await dbService.recordErasureOfAll({ upTo: Date.now() }, ME);
  await dbService.reopenAll(ME);
  // The text contains a 0, which a bare search for a limit of 0 would hit; mending rewrites only
  // for limits that still lie ahead.
  const event = {
    eventName: "a",
    eventData: '{"created":"100"}',
    eventFor: ME,
    hasCallback: false,
  };
  const dates = { dateAdded: now, tellsOfChange: false, isUndoable: false };
  await dbService.addPendingsocketEvents({ ...event, ...dates });
  setClock(now, Date.now());
  await dbService.mendStampsAhead(ME);
  expect(await dbService.getPendingSocketEvents(ME)).toMatchObject([event]);
});

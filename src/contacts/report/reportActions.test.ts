/*
 * Checks the report actions by what they send out: the data for the ReportUser modal, the alerts
 * and the navigation. A subscriber to `modalUpdates` takes the modal's place, and either answers
 * through its callback or renders the form to static markup. It has to subscribe before the action
 * runs, since the action emits at once.
 */
import { FRIEND, withFreshDatabase } from "@testing/database";
import { watchOutputs } from "@testing/outputs";
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { subscribeTo } from "@/core/events";
import { modalUpdates, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { ReportUser } from "./ReportUser";
import { reportAndBlock, reportAndTerminate } from "./reportActions";

withFreshDatabase();

test("whoever is reported but can't be blocked is said to be reported, and his chat stays open", async () => {
  await dbService.addFriend({ userNumber: FRIEND, userName: "Ben", secretKey: "k" });
  const { alerts, moves, press } = await watchOutputs();
  const stopReporting = subscribeTo(modalUpdates, ({ showHide, props }) => {
    if (showHide) (props as PropsOfModal<"ReportUser">).callback("REPORTED");
  });
  // With the block refused, the button under ALERT7 has no `onPress` and merely closes the alert.
  vi.spyOn(apiService, "blockFriend").mockRejectedValue(new RefusalError("Not now"));
  reportAndBlock(FRIEND);
  stopReporting();

  await expect.poll(alerts).toEqual([translateText("ALERT7"), expect.any(String)]);
  press(translateText("OK"));
  // Two alerts are waiting, the failure and the confirmation, so OK is pressed once for each.
  press(translateText("OK"));
  expect(moves).toEqual([]);
});

test.each([
  ["says so before it erases the chat with the sender", reportAndTerminate, true],
  ["that leaves the chat alone speaks of no erasure", reportAndBlock, false],
])("a report %s", (_, report, isErasure) => {
  let form = "";
  const stop = subscribeTo(modalUpdates, ({ showHide, props }) => {
    if (!showHide) return;
    form = renderToStaticMarkup(createElement(ReportUser, props as PropsOfModal<"ReportUser">));
  });
  report(FRIEND);
  stop();
  expect(form).toContain(translateText("REPORT_NOW"));
  // These words come from the `warning` that only `reportAndTerminate` hands to the form.
  expect(form.includes("erased for you both")).toBe(isErasure);
});

/*
 * Checks what a person is told before messages on another device are erased. The first test opens
 * the alert and answers it by its button; the second renders the dialog to plain markup for an
 * unlinked and a linked device and looks for the parts that differ.
 */
import { watchOutputs } from "@testing/outputs";
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { translateText } from "@/core/texts";
import { askToErase } from "./askToErase";
import { ConfirmDeviceLogoutModel } from "./ConfirmDeviceLogoutModel";

test("whoever needs his twelve words also hears that some messages may not be in the backup", async () => {
  const { alerts, press } = await watchOutputs();
  // Not awaited yet, since the promise waits for the button and the alert has to be read while it
  // is open.
  const asked = askToErase({ needsWords: true });
  expect(alerts()).toEqual([expect.stringContaining(translateText("ERASE_NEEDS_WORDS"))]);
  expect(alerts()).toEqual([expect.stringContaining(translateText("ERASE_UNSTORED"))]);
  press(translateText("ERASE"));
  expect(await asked).toBe(true);
});

test.each([
  ["offers to spare a phone's chats, and says that the new PIN opens the backup there", false],
  ["says that a linked device loses them, and offers nothing else", true],
])("the question %s", (_, isLinked) => {
  // `needsNewPin` is the opposite of `isLinked` here, so one flag drives all three expectations.
  const props = {
    ...{ deviceName: "Chrome on Linux", isLinked, needsWords: () => false, callBack() {} },
    needsNewPin: !isLinked,
    isAllStored: async () => true,
  };
  const page = renderToStaticMarkup(createElement(ConfirmDeviceLogoutModel, props));
  expect(page.includes("checkbox")).toBe(!isLinked);
  expect(page.includes(translateText("ENTER_NEW_PIN_THERE"))).toBe(!isLinked);
  expect(page.includes(translateText("LOGIN_ERASES_LINKED"))).toBe(isLinked);
});

/*
 * Checks the questions and the waiting around leaving and deleting a group. The first test holds
 * back the answer of a mocked action, to see the spinner stay on until it comes. The second looks
 * at which question `askToDelete` puts for each standing, then cancels.
 */
import { ME, withFreshDatabase } from "@testing/database";
import { watchOutputs } from "@testing/outputs";
import { expect, onTestFinished, test, vi } from "vitest";
import { EListners } from "@/core/channels";
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { type ChatDetails, toChatDetails } from "@/wire/records/conversation";
import { askToDelete, askToLeave } from "./leaving";

withFreshDatabase();

// Each row gives the mocked action, the function under test and the button that confirms.
// `askToLeave` is wrapped because it also needs a `showMembers`, which does nothing here.
test.each([
  ["leaving", "leave", (group: ChatDetails) => askToLeave(group, () => {}), "LEAVE_GROUP"],
  ["deleting", "deleteForMe", askToDelete, "DELETE_GROUP"],
] as const)(
  "%s a group holds the app still until the server has answered",
  async (_, action, ask, button) => {
    // Replaced by the promise's own `resolve` once the action is called, which lets the test
    // choose the moment of the answer.
    let answer = () => {};
    const request = vi.spyOn(groupActions, action).mockImplementation(
      () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
    );
    // Registered at once, so the real action returns even if an expectation below fails.
    onTestFinished(() => request.mockRestore());
    const { heardOn, press } = await watchOutputs();
    const spinner = heardOn(EListners.spinnerListner);

    // Not awaited yet, since it can't finish before the button is pressed.
    const done = ask(toChatDetails({ chatId: "group-1" }));
    press(translateText(button));
    // The press reaches the action only after some asynchronous steps, so the test polls for the
    // call.
    await expect.poll(() => request).toHaveBeenCalled();
    expect(spinner).toEqual([true]);
    answer();
    expect(await done).toBe(true);
    expect(spinner).toEqual([true, false]);
  },
);

test.each([
  [
    "ends it for all, as an admin",
    { chatContainIDs: [ME], admin: [ME] },
    /^Delete this .* everyone/,
  ],
  [
    "leaves it, as a member",
    { chatContainIDs: [ME], admin: [] },
    /^Leave this group and delete it/,
  ],
  ["has left it before", { leftUsers: [ME] }, /^Delete this .* your devices/],
])("whoever deletes a group and %s is told so", async (_, standing, question) => {
  const { alerts, press } = await watchOutputs();
  // `askToDelete` puts its question before its first wait, so the alert can be read on the very
  // next line.
  const asked = askToDelete(toChatDetails({ chatId: "group-1", ...standing }));
  expect(alerts()).toEqual([expect.stringMatching(question)]);
  press(translateText("CANCEL"));
  expect(await asked).toBe(false);
});

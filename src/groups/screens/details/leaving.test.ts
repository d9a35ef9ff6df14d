import { withFreshDatabase } from "@testing/database";
import { watchOutputs } from "@testing/outputs";
import { expect, onTestFinished, test, vi } from "vitest";
import { EListners } from "@/core/channels";
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { toChatDetails } from "@/wire/records/conversation";
import { askToDelete, askToLeave } from "./leaving";

withFreshDatabase();

test.each([
  ["leaving", "leave", askToLeave, "LEAVE_GROUP"],
  ["deleting", "deleteForMe", askToDelete, "DELETE_GROUP"],
] as const)(
  "%s a group holds the app still until the server has answered",
  async (_, action, ask, button) => {
    let answer = () => {};
    const request = vi.spyOn(groupActions, action).mockImplementation(
      () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
    );
    onTestFinished(() => request.mockRestore());
    const { heardOn, press } = await watchOutputs();
    const spinner = heardOn(EListners.spinnerListner);

    const done = ask(toChatDetails({ chatId: "group-1" }));
    press(translateText(button));
    await expect.poll(() => request).toHaveBeenCalled();
    expect(spinner).toEqual([true]);
    answer();
    expect(await done).toBe(true);
    expect(spinner).toEqual([true, false]);
  },
);

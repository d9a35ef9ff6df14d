import { ME, OTHER, withFreshDatabase } from "@testing/database";
import { watchOutputs } from "@testing/outputs";
import { expect, test } from "vitest";
import { subscribeTo } from "@/core/events";
import { modalUpdates, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { countUnseen, openSwitchPanel } from "./accounts";

withFreshDatabase();

test("the switcher's badge counts the other accounts, not what waited for this one's sign-in", async () => {
  for (const [userNumber, unreadCount] of [[ME, 3] as const, [OTHER, 1] as const]) {
    await dbService.addRemeberAccount({ userNumber, userName: userNumber });
    await dbService.updateRememberdAccountCount({ userNumber, unreadCount, isCountSeen: false });
  }
  expect(await countUnseen()).toBe(1);
});

test("a switch that would log out the linked devices is asked about, and one that doesn't isn't", async () => {
  const { alerts, moves, press } = await watchOutputs();
  const chooseOther = () => {
    const stop = subscribeTo(modalUpdates, ({ showHide, props }) => {
      if (!showHide) return;
      const { onAccSelect } = props as PropsOfModal<"SwitchModal">;
      onAccSelect({ userNumber: OTHER, userName: "Other" });
    });
    openSwitchPanel("SwitchModal");
    stop();
  };
  await dbService.addOrUpdateUserDevice({ deviceUdid: "phone", isPrimary: true });
  chooseOther();
  await expect.poll(() => moves.length).toBe(1);

  await dbService.addOrUpdateUserDevice({ deviceUdid: "tablet" });
  for (const answer of ["CANCEL", "CONTINUE"] as const) {
    chooseOther();
    await expect.poll(alerts).toHaveLength(1);
    expect(moves).toHaveLength(1);
    press(translateText(answer));
  }
  await expect.poll(() => moves.length).toBe(2);
});

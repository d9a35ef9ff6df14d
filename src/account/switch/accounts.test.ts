import { ME, OTHER, withFreshDatabase } from "@testing/database";
import { own, store } from "@testing/messages";
import { watchOutputs } from "@testing/outputs";
import { expect, test } from "vitest";
import { subscribeTo } from "@/core/events";
import { modalUpdates, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { provideShellPorts } from "@/ui/shell/ports";
import { createChatID } from "@/wire/chatId";
import { countUnseen } from "./accounts";
import { openSwitchPanel } from "./useSwitchPanel";

withFreshDatabase();

let engines = Promise.resolve();
provideShellPorts({ hideSplash() {}, loadEngines: () => engines });

test("the switcher is there at once, and follows a choice as soon as the engines are", async () => {
  let bringEngines = () => {};
  engines = new Promise((resolve) => {
    bringEngines = resolve;
  });
  const { moves } = await watchOutputs();
  chooseOther();
  expect(moves).toHaveLength(0);
  bringEngines();
  await expect.poll(() => moves.length).toBe(1);
});

test("the switcher's badge counts the other accounts, not what waited for this one's sign-in", async () => {
  for (const [userNumber, unreadCount] of [[ME, 3] as const, [OTHER, 1] as const]) {
    await dbService.addRemeberAccount({ userNumber, userName: userNumber });
    await dbService.updateRememberdAccountCount({ userNumber, unreadCount, isCountSeen: false });
  }
  expect(await countUnseen()).toBe(1);
});

function chooseOther(): void {
  const stop = subscribeTo(modalUpdates, ({ showHide, props }) => {
    if (!showHide) return;
    const { onAccSelect } = props as PropsOfModal<"SwitchModal">;
    onAccSelect({ userNumber: OTHER, userName: "Other" });
  });
  openSwitchPanel("SwitchModal");
  stop();
}

const UNSENT = { isMsgSent: false };
const addDevice = (deviceUdid: string, isPrimary = false) =>
  dbService.addOrUpdateUserDevice({ deviceUdid, isPrimary });
test.each<[string, () => Promise<unknown>, () => Promise<unknown>]>([
  [
    "log out the linked devices",
    () => addDevice(device.info.uniqueId, true),
    () => addDevice("tablet"),
  ],
  [
    "cut off what is being sent",
    async () => {
      const [note, refused] = [own(1, { conversationId: createChatID(ME, ME) }), own(2)];
      await store({ ...note, ...UNSENT }, { ...refused, ...UNSENT });
      await dbService.updateMessageRefused(refused, ME);
    },
    () => store({ ...own(3), ...UNSENT }),
  ],
])("a switch that would %s is asked about, and one that doesn't isn't", async (_, arrange, go) => {
  const { alerts, moves, press } = await watchOutputs();
  await arrange();
  chooseOther();
  await expect.poll(() => moves.length).toBe(1);

  await go();
  for (const answer of ["CANCEL", "CONTINUE"] as const) {
    chooseOther();
    await expect.poll(alerts).toHaveLength(1);
    expect(moves).toHaveLength(1);
    press(translateText(answer));
  }
  await expect.poll(() => moves.length).toBe(2);
});

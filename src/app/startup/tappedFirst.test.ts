import { expect, test, vi } from "vitest";
import { globalState } from "@/core/globalState";
import { device } from "@/device";
import { isLedToChat } from "./tappedFirst";

vi.mock("../firstScreen", () => ({}));

const CHAT = { to: "200000001", chatId: "chat_room_200000001_200000003", pushToken: "CHAT_1" };

test.each<[string, unknown, boolean]>([
  ["a chat", CHAT, true],
  ["a missed call in a chat without a token", { ...CHAT, pushToken: "" }, false],
  ["another account", { ...CHAT, to: "200000002" }, false],
  ["nothing", undefined, false],
])("a start waits for what a tapped notification leads to: %s", async (_, tapped, isAwaited) => {
  globalState.currentUser = "200000001";
  vi.spyOn(device.notifications, "peekTapped").mockResolvedValue(tapped);
  expect(await isLedToChat()).toBe(isAwaited);
});

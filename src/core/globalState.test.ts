/*
 * Starts the app on a phone held in memory and checks what the shared record makes of stored
 * settings, language and colour scheme. Settings are written before the record's module is
 * imported, because its values are spread in at that moment. The server addresses are tested apart
 * from this, with the build's settings passed in.
 */
import { loadPhone } from "@testing/phones/phone";
import { expect, test } from "vitest";
import { createMemoryDevice, type MemoryDeviceOptions } from "@/device/memory";
import { buildEnvironment } from "./state/environments";

async function startWith(settings: Record<string, string>, options?: MemoryDeviceOptions) {
  const device = createMemoryDevice(options);
  for (const [key, value] of Object.entries(settings)) device.settings.setSetting(key, value);
  const { globalState } = await loadPhone(device, () => import("./globalState"));
  return { device, globalState };
}

// The region is matched in any letter case and comes before the language: "Hk" with English is
// still chinaRegion. For "us" the language decides.
test.each([
  ["", "fr", "prodURL"],
  ["RU", "zhs", "ru"],
  ["Hk", "en", "chinaRegion"],
  ["us", "zht", "chinaRegion"],
  ["us", "ru", "prodURL"],
])("region %j with language %s is served by %s", async (localRegion, language, isDev) => {
  const { globalState } = await startWith({ localRegion }, { language });
  expect(globalState).toMatchObject({ isDev, currentRegion: localRegion });
});

test("a role is served from the app's origin unless the build names a host, a regional one first", () => {
  const settings = {
    VITE_YARVO_URL_SOCKET: "https://live.test/",
    VITE_YARVO_URL_SOCKET_RU: "https://live.ru.test",
  };
  // The socket host's closing slash is dropped before "/api" is added. No host is named for
  // friendsApi, so it uses the app's origin.
  expect(buildEnvironment("prodURL", "https://app.test", settings).apiUrls).toMatchObject({
    socket: "https://live.test",
    node: "https://live.test/api",
    friendsApi: "https://app.test/api/",
  });
  expect(buildEnvironment("ru", "https://app.test", settings).apiUrls).toMatchObject({
    node: "https://live.ru.test/api",
    friendsApi: "https://app.test/v9/api",
  });
});

test("stored choices come back at the start, and damaged ones count as absent", async () => {
  const { globalState } = await startWith({
    disablePinDuration: "24",
    timeOffsetInMiliSeconds: "-1500",
    FRIEND_COLOR: "many",
    currentUser: "123456789",
    globalWallpaper_123456789: "{broken",
  });
  // The stored 24 comes back as 24 * 60 = 1440. The wallpaper's key ends in the signed-in number,
  // so the broken JSON is reached only while currentUser matches it.
  expect(globalState).toMatchObject({
    disablePinDuration: 1440,
    timeOffsetInMiliSeconds: -1500,
    friendsColorCount: 0,
    currentWallpaper: "default",
  });
});

test.each<[Record<string, string>, string]>([
  [{}, "light"],
  [{ first_install: "true" }, "dark"],
  [{ colorScheme: "dark" }, "dark"],
])("on a light phone with %j the theme is %s from then on", async (settings, theme) => {
  const { device, globalState } = await startWith(settings, { colorScheme: "light" });
  expect(globalState.theme).toBe(theme);
  expect(device.settings.getSetting("colorScheme")).toBe(theme);
});

import { rmSync } from "node:fs";
import { join } from "node:path";
import { type BrowserContext, chromium } from "playwright-core";
import { findChromium } from "../../scripts/chromium.mjs";

export const SIZES = {
  small: { width: 360, height: 640 },
  usual: { width: 390, height: 844 },
  large: { width: 430, height: 932 },
  desktop: { width: 1280, height: 800 },
} as const;

export interface PhoneOptions {
  theme?: "dark" | "light";
  size?: keyof typeof SIZES;
  reducedMotion?: boolean;
  /** Picture points for each point of the screen. */
  scale?: number;
}

const FLAGS = [
  "--disable-gpu",
  "--disable-quic",
  "--use-fake-device-for-media-stream",
  "--use-fake-ui-for-media-stream",
];

/** A browser of the phone's own, keeping its storage in `profile`. */
export function launchBrowser(profile: string, options: PhoneOptions): Promise<BrowserContext> {
  const { theme = "dark", size = "usual", reducedMotion = false, scale = 1 } = options;
  // A killed browser leaves its claim on the profile behind.
  rmSync(join(profile, "SingletonLock"), { force: true });
  return chromium.launchPersistentContext(profile, {
    executablePath: findChromium(),
    args: FLAGS,
    viewport: SIZES[size],
    deviceScaleFactor: scale,
    hasTouch: size !== "desktop",
    isMobile: size !== "desktop",
    colorScheme: theme,
    reducedMotion: reducedMotion ? "reduce" : "no-preference",
    locale: "en-GB",
    permissions: ["clipboard-read", "clipboard-write"],
  });
}

/** Finds the browser's processes now, so that the returned kill strikes without a round trip. */
export async function prepareKill(context: BrowserContext): Promise<() => Promise<void>> {
  const session = await context.browser()?.newBrowserCDPSession();
  const { processInfo = [] } = (await session?.send("SystemInfo.getProcessInfo")) ?? {};
  const leader = processInfo.find(({ type }) => type === "browser");
  if (!leader) throw new Error("The browser didn't name its process");
  return async () => {
    const closed = new Promise((resolve) => context.once("close", resolve));
    process.kill(-leader.id, "SIGKILL");
    await closed;
  };
}

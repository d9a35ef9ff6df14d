import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { type BrowserContext, chromium, type Page } from "playwright-core";
import { findChromium, findLightChromium } from "../../scripts/browsers.mjs";
import { launchFirefox } from "./firefox";
import { writeTone } from "./tone";

export const SIZES = {
  small: { width: 360, height: 640 },
  usual: { width: 390, height: 844 },
  large: { width: 430, height: 932 },
  onItsSide: { width: 844, height: 390 },
  desktop: { width: 1280, height: 800 },
} as const;

export interface PhoneOptions {
  theme?: "dark" | "light";
  size?: keyof typeof SIZES;
  reducedMotion?: boolean;
  /** For tests of motion itself. In others it is soon over, or stands still if it has no end. */
  realMotion?: boolean;
  /** Picture points for each point of the screen. */
  scale?: number;
  /** For features that need a browser with its own interface, such as installing an app. */
  wholeBrowser?: boolean;
  /** Lets the phone show notifications, which takes the whole browser too. */
  notifications?: boolean;
  /** Lets the picture tour open. It covers the chat list by itself, seconds after the first visit. */
  tour?: boolean;
  /** A file of JPEG pictures (.mjpeg) that the camera sees, read anew each time it is switched on. */
  camera?: string;
  /** For calls: the pitch in Hz that the phone's microphone hears. */
  tone?: number;
  /** For whatever doesn't measure the browser: it has fewer processes, its camera fewer pictures, and motion is quick. */
  quickStart?: boolean;
  /** The site's name before ".localhost", if not the phone's own. */
  host?: string;
  /**
   * Uses Firefox, in this kind of window, in place of Chromium. Of the options above, only size and
   * tour work with it.
   */
  firefox?: "ordinary" | "private";
}

/** A browser that names features forgets those of its driver, so the last one here is the driver's. */
const FEATURES = ["NetworkServiceInProcess2", "CDPScreenshotNewSurface"];

const QUICK_START = [
  // Each process of a browser costs a fifth of a second to start, and every message between two of them.
  "--in-process-gpu",
  // To make ready for 3D, that thread changes the process's environment, and crashes others that just read it.
  "--disable-software-rasterizer",
  "--renderer-process-limit=1",
  `--enable-features=${FEATURES.join(",")}`,
  // In a call the processor packs, sends, unpacks and draws each picture of both cameras.
  "--use-fake-device-for-media-stream=device-count=3,fps=5",
];

const FLAGS = [
  "--disable-gpu",
  "--disable-quic",
  "--use-fake-device-for-media-stream=device-count=3",
  "--use-fake-ui-for-media-stream",
];

/**
 * The browser has no screen on which it could ask for permissions, and two phones of one machine
 * meet on loopback.
 */
function callFlags(profile: string, pitch: number): string[] {
  const file = `${profile}.wav`;
  writeTone(file, pitch);
  return [
    `--use-file-for-fake-audio-capture=${file}`,
    "--autoplay-policy=no-user-gesture-required",
    "--allow-loopback-in-peer-connection",
  ];
}

/**
 * What a page stores belongs to its address, port included. So that a phone's storage can be copied, its browser
 * finds the site at this port, whichever one the phone's line has.
 */
export const SITE_PORT = 4600;

/** What the server calls itself. A phone keeps addresses of its files, and the stored page allows no others. */
export const ADDRESS = { publicUrl: `http://localhost:${SITE_PORT}` };

/** A browser of the phone's own, keeping its storage in `profile`. */
export function launchBrowser(
  profile: string,
  options: PhoneOptions,
  linePort: number,
): Promise<BrowserContext> {
  const { theme = "dark", size = "usual", reducedMotion = false, scale = 1, tone } = options;
  if (options.firefox) return launchFirefox(profile, SIZES[size], options.firefox === "private");
  // A killed browser leaves its claim on the profile behind.
  rmSync(join(profile, "SingletonLock"), { force: true });
  return chromium.launchPersistentContext(profile, {
    executablePath:
      options.wholeBrowser || options.notifications ? findChromium() : findLightChromium(),
    args: [
      ...FLAGS,
      ...(options.quickStart ? QUICK_START : []),
      `--host-resolver-rules=MAP *localhost:${SITE_PORT} 127.0.0.1:${linePort}`,
      ...(options.camera ? [`--use-file-for-fake-video-capture=${options.camera}`] : []),
      ...(tone ? callFlags(profile, tone) : []),
    ],
    viewport: SIZES[size],
    deviceScaleFactor: scale,
    hasTouch: size !== "desktop",
    isMobile: size !== "desktop",
    colorScheme: theme,
    reducedMotion: reducedMotion ? "reduce" : "no-preference",
    locale: "en-GB",
    permissions: [
      ...["clipboard-read", "clipboard-write"],
      ...(tone ? ["microphone", "camera"] : []),
      ...(options.notifications ? ["notifications"] : []),
    ],
  });
}

/** Runs in the page. Without its pictures the tour doesn't open, however the phone was signed in. */
export function withholdTourPictures(): void {
  const realFetch = fetch;
  globalThis.fetch = (input, init) =>
    String(input).includes("/tutorial/")
      ? Promise.resolve(new Response(null, { status: 404 }))
      : realFetch(input, init);
}

/**
 * Runs in the page. What turns or breathes without end stands still: nothing waits for it, and without a graphics
 * card the processor draws each of its frames.
 */
export function stopEndlessAnimations(): void {
  // The function has no name: `tsx` would mark that with one of its own, which pages lack.
  addEventListener(
    "animationstart",
    ({ target }) => {
      if (!(target instanceof Element)) return;
      for (const animation of target.getAnimations({ subtree: true })) {
        if (animation.effect?.getTiming().iterations === Infinity) animation.pause();
      }
    },
    { capture: true },
  );
}

/** Whatever slides or fades has fewer frames to draw, and a tap waits less long until its target is at rest. */
export async function quickenMotion(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  // Unless this is enabled, the next page that opens has the usual rate.
  await session.send("Animation.enable");
  await session.send("Animation.setPlaybackRate", { playbackRate: 5 });
}

/** All processes of the browser. Firefox doesn't name its own. */
export async function findProcessGroup(context: BrowserContext): Promise<number | undefined> {
  if (context.browser()?.browserType().name() === "firefox") return undefined;
  const session = await context.browser()?.newBrowserCDPSession();
  const { processInfo = [] } = (await session?.send("SystemInfo.getProcessInfo")) ?? {};
  const leader = processInfo.find(({ type }) => type === "browser");
  if (!leader) throw new Error("The browser didn't name its process");
  return processGroupOf(leader.id);
}

/** On Linux a start script may lead the group, with the browser as its child. */
function processGroupOf(pid: number): number {
  const file = `/proc/${pid}/stat`;
  if (!existsSync(file)) return pid;
  const [_state, _parent, group] = readFileSync(file, "utf8")
    .replace(/^.*\) /s, "")
    .split(" ");
  return Number(group);
}

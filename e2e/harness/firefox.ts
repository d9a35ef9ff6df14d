import { createRequire } from "node:module";
import { type BrowserContext, firefox, type ViewportSize } from "playwright-core";
import { findFirefox, HOW_TO_GET_FIREFOX } from "../../scripts/browsers.mjs";

/** Firefox contacts its maker at the start. Only `*.localhost` gets past this dead proxy. */
const STAY_ON_LOOPBACK = {
  "network.proxy.type": 1,
  "network.proxy.http": "127.0.0.1",
  "network.proxy.http_port": 9,
  "network.proxy.ssl": "127.0.0.1",
  "network.proxy.ssl_port": 9,
  "network.proxy.failover_direct": false,
  "network.proxy.allow_bypass": false,
  "network.dns.native-is-localhost": true,
  "network.dns.native_https_query": false,
  "network.trr.mode": 5,
  "network.connectivity-service.enabled": false,
  "network.captive-portal-service.enabled": false,
};

/** Without a screen Firefox draws every frame on the processor, and a tap waits for stillness. */
const SPARE_THE_MACHINE = {
  "ui.prefersReducedMotion": 1,
  "dom.ipc.processPrelaunch.enabled": false,
};

/** Playwright begins with a command that Firefox ESR lacks, and gives up; this sends a harmless one instead. */
function leaveOutMediaEmulation(): void {
  const socket = createRequire(import.meta.url)("playwright-core/lib/utilsBundle").ws.prototype;
  const { send } = socket;
  socket.send = function (data: unknown, ...rest: unknown[]) {
    const lacking = '"method":"emulation.setMediaFeaturesOverride"';
    const sent =
      typeof data === "string" ? data.replace(lacking, '"method":"session.status"') : data;
    return send.call(this, sent, ...rest);
  };
}
leaveOutMediaEmulation();

/**
 * Runs in the page. In Firefox `fill` assigns `value`, which React takes for its own doing and
 * ignores. So React is shown another value, and the real one is put back past it, as typing does.
 */
function letReactSeeFilledText(): void {
  const retype = ({ isTrusted, target: field }: Event) => {
    const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
    if (isTrusted || !isField) return;
    const filled = field.value;
    field.value = `${filled}0`;
    Reflect.set(Object.getPrototypeOf(field), "value", filled, field);
  };
  addEventListener("input", retype, { capture: true });
}

export async function launchFirefox(
  profile: string,
  viewport: ViewportSize,
  isPrivate: boolean,
): Promise<BrowserContext> {
  const executablePath = findFirefox();
  if (!executablePath) throw new Error(`This test needs Firefox. ${HOW_TO_GET_FIREFOX}`);
  const context = await firefox.launchPersistentContext(profile, {
    channel: "moz-firefox",
    executablePath,
    viewport,
    locale: "en-GB",
    firefoxUserPrefs: {
      ...STAY_ON_LOOPBACK,
      ...SPARE_THE_MACHINE,
      "browser.privatebrowsing.autostart": isPrivate,
    },
  });
  await context.addInitScript(letReactSeeFilledText);
  return context;
}

import { join } from "node:path";
import type { Line } from "@testing/network/line";
import type { BrowserContext, Locator, Page } from "playwright-core";
import {
  findProcessGroup,
  launchBrowser,
  type PhoneOptions,
  quickenMotion,
  SITE_PORT,
  stopEndlessAnimations,
  withholdTourPictures,
} from "./browser";
import { PROBE_PATH } from "./site";

const SCREENSHOTS = ".artifacts/screenshots";
const PATIENCE_MS = 60_000;
/** A whole browser beside Chromium's bare engine: on a busy machine it is several times slower. */
const FIREFOX_PATIENCE_MS = 120_000;
/**
 * What is printed for every request while there is no network or no server: by the browser itself, and by the
 * database's engine when that was just being fetched. The first connection afterwards may be one that polls,
 * and ask once more when the server has closed it.
 */
const NETWORK_NOISE =
  /net::ERR_|WebSocket (connection to|is already in CLOSING)|fetching the script|wasm streaming compile failed: TypeError: (Failed to fetch|WebAssembly compilation aborted: Network error)|falling back to ArrayBuffer|Failed to load '\S+\.wasm'|status of 400 \(Bad Request\) \(\S+&transport=polling\S+&sid=/;
/**
 * And for what is asked just as a session ends: at a sign-out, a change of accounts, a new PIN or password. How
 * the app takes the refusal is left to the tests without a browser.
 */
const ENDED_SESSION = /Failed to load resource: .* 401/;

/**
 * There while the app's first script fills the device's stores. Every other module reads them as it loads, so one that
 * a test brings in ahead of them would break the start.
 */
const BOOTING = "#root:empty + #splash:not(:has([role=alert]))";

/** A probe's exports as a test calls them: in the page, with plain data both ways. */
export type Probe<Module> = {
  [Name in keyof Module]: Module[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never;
};

interface Running {
  context: BrowserContext;
  page: Page;
  /** Known ahead, so that a kill strikes without a round trip. */
  processGroup: number | undefined;
}

/** One phone: a browser, a storage folder and a line to the server, all its own. */
export class Phone {
  readonly name: string;
  readonly profile: string;
  readonly origin: string;
  /** Console errors and uncaught exceptions that no test said it expects. */
  readonly errors: string[] = [];
  readonly line: Line;
  readonly #options: PhoneOptions;
  readonly #probePath: string;
  readonly #expected: RegExp[] = [ENDED_SESSION];
  #running?: Running;
  #isOffline = false;

  constructor(
    name: string,
    profile: string,
    line: Line,
    options: PhoneOptions,
    probePath = PROBE_PATH,
  ) {
    this.name = name;
    this.profile = profile;
    const port = options.firefox ? line.port : SITE_PORT;
    this.origin = `http://${options.host ?? name}.localhost:${port}`;
    this.line = line;
    this.#options = options;
    this.#probePath = probePath;
  }

  get page(): Page {
    if (!this.#running) throw new Error(`${this.name} is switched off`);
    return this.#running.page;
  }

  /** Switches the phone on, with whatever it stored before, and opens `path`. */
  async start(path = "/"): Promise<void> {
    await this.switchOn();
    await this.open(path);
  }

  async switchOn(): Promise<void> {
    const { firefox, quickStart, realMotion, tour } = this.#options;
    const context = await launchBrowser(this.profile, this.#options, this.line.port);
    context.setDefaultTimeout(firefox ? FIREFOX_PATIENCE_MS : PATIENCE_MS);
    if (!tour) await context.addInitScript(withholdTourPictures);
    if (!realMotion) await context.addInitScript(stopEndlessAnimations);
    context.on("weberror", (error) => this.#report(error.error().stack || error.error().message));
    context.on("console", (line) => {
      if (line.type() === "error") this.#report(`${line.text()} (${line.location().url})`);
    });
    const page = context.pages()[0] ?? (await context.newPage());
    // Firefox is started with reduced motion.
    if (quickStart && !realMotion && !firefox) await quickenMotion(page);
    this.#running = { context, page, processGroup: await findProcessGroup(context) };
    await context.setOffline(this.#isOffline);
  }

  async open(path = "/"): Promise<void> {
    await this.page.goto(this.origin + path);
  }

  async openSecondTab(path = "/"): Promise<Page> {
    const tab = await this.page.context().newPage();
    await tab.goto(this.origin + path);
    return tab;
  }

  /** Closes the browser in good order. */
  async stop(): Promise<void> {
    await this.#switchOff()?.context.close();
  }

  /** Of the running browser, for whoever slows it down. */
  get processGroup(): number {
    const group = this.#running?.processGroup;
    if (!group) throw new Error(`The processes of ${this.name} aren't known`);
    return group;
  }

  /** Ends the browser at once, as an empty battery would. One whose processes aren't known is closed. */
  async kill(): Promise<void> {
    const { context, processGroup } = this.#switchOff() ?? {};
    if (!processGroup) return context?.close();
    const closed = new Promise((resolve) => context?.once("close", resolve));
    process.kill(-processGroup, "SIGKILL");
    await closed;
  }

  async restart(): Promise<void> {
    await this.stop();
    await this.start();
  }

  hide(page = this.page): Promise<void> {
    return this.#setVisibility(page, "hidden");
  }

  bringBack(): Promise<void> {
    return this.#setVisibility(this.page, "visible");
  }

  async cutNetwork(): Promise<void> {
    this.expectNetworkErrors();
    this.#isOffline = true;
    this.line.cut();
    await this.#running?.context.setOffline(true);
    // The page hears of it a little later.
    await this.#running?.page.waitForFunction(() => !navigator.onLine, null, { polling: 20 });
  }

  async restoreNetwork(): Promise<void> {
    this.#isOffline = false;
    this.line.restore();
    await this.#running?.context.setOffline(false);
  }

  expectErrors(pattern: RegExp): void {
    this.#expected.push(pattern);
  }

  expectNetworkErrors(): void {
    this.expectErrors(NETWORK_NOISE);
  }

  /** Presses the button of this name, as soon as there is one. */
  tap(name: string | RegExp): Promise<void> {
    return this.page.getByRole("button", { name, exact: true }).click();
  }

  /** Waits until the text is on the screen. */
  sees(text: string | RegExp): Promise<void> {
    return this.#shown(text).waitFor();
  }

  /** Waits until the text is nowhere on the screen. */
  noLongerSees(text: string | RegExp): Promise<void> {
    return this.#shown(text).waitFor({ state: "detached" });
  }

  /** The functions of the world's probe, or of another one that the site has at `path`. */
  probe<Module>(path = this.#probePath): Probe<Module> {
    const call = (name: string, args: unknown[]) =>
      // As text: the test runner would rewrite an `import()` that it can see.
      this.page.evaluate(`(async () => {
        while (document.readyState === "loading" || document.querySelector("${BOOTING}"))
          await new Promise(requestAnimationFrame);
        return (await import("${path}")).${name}(...${JSON.stringify(args)});
      })()`);
    return new Proxy({} as Probe<Module>, {
      get: (_, name: string) =>
        name === "then" ? undefined : (...args: unknown[]) => call(name, args),
    });
  }

  /** Returns the picture's path, or nothing while the phone is off. */
  async screenshot(label: string): Promise<string | undefined> {
    if (!this.#running) return undefined;
    const path = join(SCREENSHOTS, `${label.replace(/\W+/g, "-")}.${this.name}.jpg`);
    // Half the work of a PNG.
    await this.page.screenshot({ path, type: "jpeg", quality: 85, animations: "disabled" });
    return path;
  }

  #shown(text: string | RegExp): Locator {
    return this.page.getByText(text).filter({ visible: true }).first();
  }

  #switchOff(): Running | undefined {
    const running = this.#running;
    this.#running = undefined;
    return running;
  }

  #report(error: string): void {
    if (this.#running && !this.#expected.some((pattern) => pattern.test(error))) {
      this.errors.push(`${this.name}: ${error}`);
    }
  }

  /** A headless page never hides by itself. */
  #setVisibility(page: Page, state: DocumentVisibilityState): Promise<void> {
    return page.evaluate((value) => {
      Object.defineProperty(document, "visibilityState", { value, configurable: true });
      Object.defineProperty(document, "hidden", { value: value === "hidden", configurable: true });
      document.dispatchEvent(new Event("visibilitychange"));
    }, state);
  }
}

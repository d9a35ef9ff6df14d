import axe from "axe-core";
import { modals } from "@/app/views/modals";
import { routes } from "@/app/views/routes";
import { tabs } from "@/app/views/tabs";
import { english } from "@/assets/locales";
import { RestoreOfferStore } from "@/backup/state/offerStore";
import { currentUserNumber } from "@/core/account";
import { setHeldUp } from "@/core/appLock";
import { emitModalData, type SlotName } from "@/core/modals";
import { navigationEmit, type RouteName } from "@/core/navigation";
import { admitOwner } from "@/core/ownerHere";
import type { TabName } from "@/core/screens";
import { typed } from "@/core/typed";
import { dismissTopLayer } from "@/ui/kit/layers/layerStack";
import { rootStack } from "@/ui/shell/navigation/navigator";
import { modalData } from "./modals";
import { openers, routeData } from "./routes";
import { readScene, type Scene } from "./scene";

export { fillAccount } from "./scene";

export type Screen =
  | { kind: "tab"; name: TabName }
  | { kind: "route"; name: RouteName }
  | { kind: "modal"; name: SlotName };

const QUIET_MS = 60;
const PATIENCE_MS = 3000;
const ARRIVAL_MS = 30_000;
const MOST_LAYERS = 5;

/** Every start of the app passes through this screen, and opening it again would start the app anew. */
const SEEN_AT_START = "intializing";

const keysOf = <Name extends string>(table: { [Key in Name]?: unknown }) =>
  Object.keys(table) as Name[];

/** All that the app's tables hold, in their order. */
export function screens(): Screen[] {
  const names = keysOf(routes).filter((name) => name !== SEEN_AT_START);
  return [
    ...keysOf(tabs).map((name) => ({ kind: "tab", name }) as const),
    ...names.map((name) => ({ kind: "route", name }) as const),
    ...keysOf(modals).map((name) => ({ kind: "modal", name }) as const),
  ];
}

function viewOf({ kind, name }: Screen) {
  if (kind === "tab") return tabs[name].view;
  return kind === "route" ? routes[name]?.view : modals[name].view;
}

const SELECTORS = {
  tab: (name: string) => `[data-tab="${name}"]:not([inert])`,
  route: (name: string) => `[data-route="${name}"][data-position="front"]`,
  modal: (name: string) => `[data-testid="modal_${name}"]`,
};

export const selectorOf = ({ kind, name }: Screen) => SELECTORS[kind](name);

const elementOf = ({ kind, name }: Screen) => document.querySelector(SELECTORS[kind](name));

function isMoving(): boolean {
  const isRunning = ({ effect, playState }: Animation) =>
    playState === "running" && Number.isFinite(effect?.getComputedTiming().endTime);
  const pending = [...document.querySelectorAll("[data-progress], img")].filter(
    (element) => !(element instanceof HTMLImageElement && element.complete),
  );
  return (
    document.getAnimations().some(isRunning) ||
    pending.some((element) => element.checkVisibility({ visibilityProperty: true }))
  );
}

/**
 * Waits until nothing has changed for a moment. A page that never rests, such as one with a clock,
 * is taken as it is.
 */
async function settled(): Promise<void> {
  const deadline = performance.now() + PATIENCE_MS;
  let changed = performance.now();
  const observer = new MutationObserver(() => {
    changed = performance.now();
  });
  observer.observe(document.body, { subtree: true, childList: true, characterData: true });
  for (let now = changed; now < deadline; now = performance.now()) {
    await new Promise(requestAnimationFrame);
    if (now - changed > QUIET_MS && !isMoving()) break;
  }
  observer.disconnect();
}

let scene: Scene | undefined;

async function ask(screen: Screen): Promise<void> {
  scene ??= await readScene();
  const { kind, name } = screen;
  const isAtHome = rootStack.get().length === 1;
  if (kind !== "route" && !isAtHome) navigationEmit({ type: "reset", routeName: "messages" });
  if (kind === "tab") {
    return navigationEmit({ type: "navigate", routeName: "messages", params: { screen: name } });
  }
  if (kind === "modal") return emitModalData(name, true, await modalData[name](scene));

  const open = openers[name];
  if (open) return open(scene);
  // What is replaced goes at once, where a way back would slide.
  const type = isAtHome ? "push" : "replace";
  const request = { type, routeName: name, params: routeData[name]?.(scene) };
  // The table has matched each route with its parameters.
  navigationEmit(request as Parameters<typeof navigationEmit>[0]);
}

export async function open(screen: Screen): Promise<void> {
  await viewOf(screen)?.load();
  await ask(screen);
  const deadline = performance.now() + ARRIVAL_MS;
  while (!elementOf(screen)) {
    if (performance.now() > deadline) throw new Error(`The ${screen.kind} didn't open`);
    await new Promise(requestAnimationFrame);
  }
  // Leads on where a screen asks for the PIN first.
  admitOwner(currentUserNumber(), typed("the PIN"));
  await settled();
}

/** As the app itself does, unasked. */
export function takeAway({ kind, name }: Screen): void {
  if (kind === "modal") emitModalData(name, false);
  else navigationEmit({ type: "reset", routeName: "messages" });
}

/** Clears away all that lies over the screens. */
export async function leave(screen: Screen): Promise<void> {
  const { kind, name } = screen;
  if (kind === "modal") {
    takeAway(screen);
    await settled();
  }
  // Until it is answered, the offer comes back over everything.
  if (name === "RestoreBackupScreen") RestoreOfferStore.forget();
  // Whoever opens that page ends its hold, and leads on.
  if (name === "DoNotCloseModal") setHeldUp(false);
  // A layer may insist on staying.
  for (let layer = 0; layer < MOST_LAYERS && dismissTopLayer(); layer++) await settled();
}

/** Keys of texts that stand on screen in place of their texts. */
function rawKeys(): string[] {
  // biome-ignore lint/performance/useDomNodeTextContent: it keeps the words of neighbours apart
  const keys = document.body.innerText.match(/\b[A-Z][A-Z0-9]*(?:_[A-Z0-9]+)+\b/g) ?? [];
  return keys.filter((key) => Object.hasOwn(english, key)).map((key) => `the raw key ${key}`);
}

/** A screen reader would announce the app's own name in place of what has opened. */
const isNameless = ({ kind, name }: Screen) =>
  kind === "modal" && !!document.querySelector(`${SELECTORS.modal(name)}[aria-label="Yarvo"]`);

/** What keeps somebody from reading or using it. */
export async function findFaults(screen: Screen): Promise<string[]> {
  const { violations } = await axe.run(elementOf(screen) ?? document, {
    resultTypes: ["violations"],
    preload: false,
  });
  const found = violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`),
  );
  return [...rawKeys(), ...(isNameless(screen) ? ["it has no name"] : []), ...found];
}

/** Keeps the stack of screens, and decides which of them may show. */
import {
  isAppLocked,
  isCodeOwed,
  isConcealing,
  isHeldUp,
  isPinOwed,
  onEmptyAppBegun,
} from "@/core/appLock";
import { EListners } from "@/core/channels";
import { corvelService, onAccountLeft } from "@/core/corvel";
import { createStore } from "@/core/createStore";
import { allOf, emitLocalEvent, subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { type NavigationRequest, navigationListner } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import type { TabName } from "@/core/screens";
import { onLongAbsence } from "@/core/state/away";
import { tables } from "../tables";
import { confirmExit } from "./exit";
import { goBack, perform, type Route, type Stack, selectTab } from "./navState";
import { isUnsaved } from "./unsaved";

let lastId = 0;

export const rootStack = createStore<Stack>([
  { id: lastId, name: "intializing", params: undefined },
]);

/** The stack as it may be shown. Undefined when its front is refused. */
function admitted(stack: Stack): Stack | undefined {
  const front = stack.at(-1);
  if (!front || front.isBlank) return stack;
  const row = tables.routes[front.name];
  if (row?.concealing === "shown") return stack;
  if ((isHeldUp() || isCodeOwed()) && !row?.isBeforePin) return undefined;
  if (!isConcealing()) return stack;
  return row?.concealing === "emptied"
    ? stack.with(-1, { ...front, params: undefined })
    : undefined;
}

/**
 * An account's screens open behind its lock while the PIN is owed, whatever has led to them. A
 * phone that has no PIN to compare with leaves the question to the server.
 */
function guarded(stack: Stack): Stack {
  const front = stack.at(-1);
  const row = front && tables.routes[front.name];
  if (!row || row.concealing === "shown" || row.isBeforePin || !isPinOwed()) return stack;
  emitLocalEvent(EListners.openSecurityPin);
  if (isAppLocked() || corvelService.get().digitPin?.length) return stack;
  const params = { isFromLogin: true, screenName: "init" as const };
  return [{ id: ++lastId, name: "verifyPin", params }];
}

/** A step back would leave the app. */
export function isAtHome(): boolean {
  const stack = rootStack.get();
  return goBack(stack, { initialTab: tables.initialTab() }) === stack;
}

/**
 * A tapped message may have opened its chat over a page on which something is still to be saved. The way home stops there,
 * where the person is asked.
 */
function pastNothingUnsaved(stack: Stack, request: NavigationRequest): NavigationRequest {
  const above = stack.length - 1 - stack.slice(0, -1).findLastIndex(isUnsaved);
  return request.type === "poptotop" && above < stack.length
    ? { type: "pop", params: above }
    : request;
}

export function handleRequest(request: NavigationRequest): void {
  const { routes, makeRoomFor, initialTab } = tables;
  const routeName = "routeName" in request ? request.routeName : undefined;
  const { currentRoute } = globalState;
  prefs.routeName.set(routeName ?? "Unknown");
  if (routeName === currentRoute && routes[routeName]?.neverRestarted) return;

  const before = rootStack.get();
  const stack = routeName ? makeRoomFor(before, routeName, currentRoute) : before;
  const fresh = { id: ++lastId, initialTab: initialTab() };
  const after = admitted(perform(stack, pastNothingUnsaved(stack, request), fresh));
  if (!after) return;
  globalState.currentRoute = routeName ?? "";
  if (routeName && !routes[routeName]) return;
  if (request.type === "goBackFromHardwareBackButton" && isAtHome()) confirmExit();
  else rootStack.set(guarded(after));
}

const tellsNothing = ({ name }: Route) => tables.routes[name]?.concealing === "shown";

const blankAs = ({ name }: Route): Route => ({
  id: ++lastId,
  name,
  params: undefined,
  isBlank: true,
});

/**
 * Nothing that was drawn for the real account stays. The empty chat list is left to the code that
 * began concealing: that list closes the connection, which a wipe still needs.
 */
function concealScreens(): void {
  const stack = rootStack.get();
  const first = stack.find((route) => !tellsNothing(route));
  if (first) rootStack.set([...stack.slice(0, stack.indexOf(first)), blankAs(first)]);
}

/**
 * An account's screens go with it. Some locks lift at once, since they ask for what only that account owes, and its
 * chats may still be being erased. Whoever signs out replaces what is left in front.
 */
function dropScreens(): void {
  const stack = rootStack.get();
  const front = stack.at(-1);
  const kept = stack.filter(tellsNothing);
  rootStack.set(!front || tellsNothing(front) ? kept : [...kept, blankAs(front)]);
}

/** Begins the proofs of an account anew, since somebody else may be here than whoever gave those so far. */
function endProofs(): void {
  const stack = rootStack.get();
  const index = stack.findIndex(({ name }) => tables.routes[name]?.endsWhenLeft);
  const first = stack[index];
  if (first) rootStack.set([...stack.slice(0, index), { ...first, id: ++lastId }]);
}

/** Obeys requests, and whatever takes screens away, until the result is called. */
export function startNavigator(): () => void {
  return allOf(
    subscribeTo(navigationListner, handleRequest),
    onEmptyAppBegun(concealScreens),
    onLongAbsence(endProofs),
    onAccountLeft(dropScreens),
  );
}

/** Does nothing unless the route is in front and has another below it. */
export function leaveRoute(id: number): void {
  const stack = rootStack.get();
  if (stack.length < 2 || stack.at(-1)?.id !== id) return;
  globalState.currentRoute = "";
  rootStack.set(stack.slice(0, -1));
}

export function showTab(tab: TabName): void {
  rootStack.set(selectTab(rootStack.get(), tab));
}

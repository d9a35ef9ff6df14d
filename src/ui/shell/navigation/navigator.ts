import { createStore } from "@/core/createStore";
import { globalState } from "@/core/globalState";
import type { NavigationRequest } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import type { TabName } from "@/core/screens";
import { tables } from "../tables";
import { confirmExit } from "./exit";
import { goBack, perform, type Stack, selectTab } from "./navState";

let lastId = 0;

export const rootStack = createStore<Stack>([
  { id: lastId, name: "intializing", params: undefined },
]);

export function handleRequest(request: NavigationRequest): void {
  const { routes, makeRoomFor, initialTab } = tables;
  const routeName = "routeName" in request ? request.routeName : undefined;
  const { currentRoute } = globalState;
  prefs.routeName.set(routeName ?? "Unknown");
  if (routeName === currentRoute && routes[routeName]?.neverRestarted) return;
  globalState.currentRoute = routeName ?? "";
  if (routeName && !routes[routeName]) return;

  const before = rootStack.get();
  if (request.type === "goBackFromHardwareBackButton" && goBack(before) === before) {
    confirmExit();
    return;
  }
  const stack = routeName ? makeRoomFor(before, routeName, currentRoute) : before;
  rootStack.set(perform(stack, request, { id: ++lastId, initialTab: initialTab() }));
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

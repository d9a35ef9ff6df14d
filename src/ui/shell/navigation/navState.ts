/** The stack of screens as plain data, and the steps that change it. */
import type { NavigationRequest, ParamsOfRoute, RouteName } from "@/core/navigation";
import { TAB_NAMES, type TabName } from "@/core/screens";
import { isRecord } from "@/wire/json";

export interface Route<Name extends RouteName = RouteName> {
  /** Never used twice, so that a route that comes again under its key starts afresh. */
  id: number;
  key?: string;
  name: Name;
  params: ParamsOfRoute<Name>;
  /** Only the home route has them. */
  tabs?: { selected: TabName };
  /** Stands where screens were taken away, draws nothing, and gives way to the next. */
  isBlank?: true;
}

/** Front last; never empty. */
export type Stack = readonly Route[];

/** What a request is answered with, as things stand now. */
export interface Fresh {
  /** For a route, should the request make one. */
  id: number;
  /** Where the home route opens, and where a step back from another tab leads. */
  initialTab: TabName;
}

type Move = Extract<NavigationRequest, { routeName: RouteName }>;

const tabNamed = (name: unknown) => TAB_NAMES.find((tab) => tab === name);

/** Whom or what a screen is about: the plain texts among its parameters. */
function subjectOf({ params }: { params?: unknown }): string {
  const texts = Object.entries(isRecord(params) ? params : {}).filter(
    ([, value]) => typeof value === "string",
  );
  return JSON.stringify(texts.sort());
}

const tabAskedFor = ({ params }: { params?: unknown }) =>
  tabNamed(isRecord(params) ? params.screen : undefined);

function withTab(route: Route, selected: TabName | undefined): Route {
  return route.tabs && selected ? { ...route, tabs: { ...route.tabs, selected } } : route;
}

export function selectTab(stack: Stack, tab: TabName): Stack {
  const front = stack.at(-1);
  return front?.tabs ? stack.with(-1, withTab(front, tab)) : stack;
}

function newRoute(move: Move, { id, initialTab }: Fresh): Route {
  const key = move.type === "push" ? move.key : undefined;
  const route = { id, key, name: move.routeName, params: move.params };
  if (route.name !== "messages") return route;
  return { ...route, tabs: { selected: tabAskedFor(move) ?? initialTab } };
}

function reach(stack: Stack, move: Move, fresh: Fresh): Stack {
  if (stack.at(-1)?.isBlank) return stack.with(-1, newRoute(move, fresh));
  const tab = tabNamed(move.routeName);
  if (tab && stack.at(-1)?.tabs) return selectTab(stack, tabAskedFor(move) ?? tab);

  const key = move.type === "push" ? move.key : undefined;
  const index = stack.findLastIndex((route) =>
    key ? route.key === key && route.name === move.routeName : route.name === move.routeName,
  );
  const found = stack[index];
  if (!found) return [...stack, newRoute(move, fresh)];
  // What was typed or chosen on a screen for one person must not be saved for the next.
  const isForSame = key || found.tabs || subjectOf(found) === subjectOf(move);
  // Chats and profiles have keys. Back from a page must lead to the one that opened it, not to another person's.
  const isUnderKeyed = stack.slice(index + 1).some((above) => above.key);
  if (!isForSame && isUnderKeyed) return [...stack, newRoute(move, fresh)];
  const returned = isForSame
    ? withTab({ ...found, params: move.params }, tabAskedFor(move))
    : newRoute(move, fresh);
  return [...stack.slice(0, index), returned];
}

export function pop(stack: Stack, count: number): Stack {
  return stack.length > 1 ? stack.slice(0, Math.max(1, stack.length - count)) : stack;
}

/** The same stack when there is nowhere to go back to. */
export function goBack(stack: Stack, { initialTab }: Pick<Fresh, "initialTab">): Stack {
  const tabs = stack.at(-1)?.tabs;
  return tabs && tabs.selected !== initialTab ? selectTab(stack, initialTab) : pop(stack, 1);
}

export function perform(stack: Stack, request: NavigationRequest, fresh: Fresh): Stack {
  switch (request.type) {
    case "reset":
      return [newRoute(request, fresh)];
    case "replace":
      return stack.with(-1, newRoute(request, fresh));
    case "push":
    case "navigate":
      return reach(stack, request, fresh);
    case "pop":
      return pop(stack, request.params && request.params > 0 ? request.params : 1);
    case "poptotop":
      return pop(stack, stack.length);
    case "goback":
    case "goBackFromHardwareBackButton":
      return goBack(stack, fresh);
  }
}

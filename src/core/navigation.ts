import type { ConversationRecord } from "@/wire/records/conversation";
import { channel, emitLocalEvent } from "./events";
import type { RouteName, TabName } from "./screens";

export { type RouteName, Screens } from "./screens";

export interface HomeParams {
  /** What the chat list shows until it has read its own. */
  chats?: ConversationRecord[] | null;
  /** The tab to select. */
  screen?: TabName;
  isFromLogin?: boolean;
  phone?: string | null;
  screenName?: string;
  /** "destroy" when the reverse or the decoy PIN opened the app. */
  action?: "" | "destroy";
  source?: string;
}

/**
 * The parameters of each route, by name. Its owner declares them beside the screen:
 * `declare module "@/core/navigation" { interface RouteParams { chat: ChatParams } }`.
 * A route that opens without any adds `| undefined`.
 */
export interface RouteParams {
  messages: HomeParams | undefined;
}

export type ParamsOfRoute<Name extends RouteName> = Name extends keyof RouteParams
  ? RouteParams[Name]
  : Record<string, unknown> | undefined;

type Destination<Name extends RouteName> = Name extends RouteName
  ? undefined extends ParamsOfRoute<Name>
    ? { routeName: Name; params?: ParamsOfRoute<Name> }
    : { routeName: Name; params: ParamsOfRoute<Name> }
  : never;

export type NavigationRequest =
  | (Destination<RouteName> & {
      type: "navigate" | "push" | "reset" | "replace";
      /** With "push", names the new screen; with "reset", the new stack. */
      key?: string;
    })
  | { type: "pop" /** How many screens go. */; params?: number }
  | { type: "goback" | "poptotop" | "goBackFromHardwareBackButton" };

export const navigationListner = channel<NavigationRequest>("navigationListner");

/** Asks the root stack to change the screen. A request made before the stack exists is lost. */
export function navigationEmit(request: NavigationRequest): void {
  emitLocalEvent(navigationListner, request);
}

import { EListners } from "./channels";
import { emitLocalEvent } from "./events";
import type { RouteName } from "./screens";

export { type RouteName, Screens } from "./screens";

/**
 * The parameters of each route, by name. Its owner declares them beside the screen:
 * `declare module "@/core/navigation" { interface RouteParams { chat: ChatParams } }`.
 * A route that opens without any adds `| undefined`.
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the floors above
export interface RouteParams {}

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
      /** With "push" the identity of the screen, with "reset" that of the new stack. */
      key?: string;
    })
  | { type: "pop" /** How many screens go. */; params?: number }
  | { type: "goback" | "poptotop" | "goBackFromHardwareBackButton" };

/** Asks the root stack to change the screen. A request made before the stack exists is lost. */
export function navigationEmit(request: NavigationRequest): void {
  emitLocalEvent(EListners.navigationListner, request);
}

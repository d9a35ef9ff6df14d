/*
 * Ties the props of a screen to its route's parameters.
 */
import type { ParamsOfRoute, RouteName } from "@/core/navigation";

export interface ScreenProps<Name extends RouteName> {
  params: ParamsOfRoute<Name>;
}

import type { RouteName } from "@/core/navigation";
import { createPorts } from "@/core/ports";
import type { TabName } from "@/core/screens";
import type { ModalTable } from "./modals/modalRow";
import type { Stack } from "./navigation/navState";
import type { RouteTable } from "./navigation/routeRow";

/** All that the shell knows of the screens. `src/app/views` hands it over before the first is drawn. */
interface Tables {
  routes: RouteTable;
  modals: ModalTable;
  /** The tab that a new home screen opens on. */
  initialTab(): TabName;
  /** Takes away what gives way to a route. `currentRoute` is the last one asked for. */
  makeRoomFor(stack: Stack, routeName: RouteName, currentRoute: string): Stack;
}

export const [tables, provideTables] = createPorts<Tables>();

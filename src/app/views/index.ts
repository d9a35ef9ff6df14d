/*
 * Hands the shell the routes, the modals and the two stack rules in one call.
 */
import { provideTables } from "@/ui/shell/tables";
import { modals } from "./modals";
import { routes } from "./routes";
import { initialTab, makeRoomFor } from "./stackRules";

/** Before the shell is drawn. */
export function wireViews(): void {
  provideTables({ routes, modals, initialTab, makeRoomFor });
}

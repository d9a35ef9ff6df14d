import type { ParamsOfRoute, RouteName } from "@/core/navigation";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { TabName } from "./navState";

export interface ScreenProps<Name extends RouteName> {
  params: ParamsOfRoute<Name>;
}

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

declare module "@/core/navigation" {
  interface RouteParams {
    messages: HomeParams | undefined;
  }
}

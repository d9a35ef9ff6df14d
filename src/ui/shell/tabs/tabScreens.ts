import type { TabName } from "../navigation/navState";
import type { ScreenProps } from "../navigation/screenProps";
import { type LazyView, lazyView } from "../views/lazyView";
import { notAvailable } from "../views/NotAvailable";

type TabProps<Name extends TabName> = Name extends "messages"
  ? ScreenProps<"messages">
  : { params: undefined };

/** The screen of each tab. Only the chat list is given the home route's parameters. */
export const tabScreens: { [Name in TabName]: LazyView<TabProps<Name>> } = {
  friendsNRequests: lazyView(() => import("@/contacts/tab/FriendsNRequests"), "FriendsNRequests"),
  callLogs: notAvailable,
  messages: lazyView(() => import("@/ui/home/HomeScreen"), "Messages"),
  Settings: lazyView(() => import("@/settings/tab/Setting"), "Setting"),
};

/*
 * Ties each tab to its page, its label, its icons and the count behind its mark. The pages sit
 * behind dynamic imports inside functions, so loading this table doesn't load them. Each mark
 * holds a function from state to a number, so the table itself keeps no counts.
 */
import type { TabTable } from "@/ui/shell/tabs/tabRow";
import { lazyView, startView } from "@/ui/shell/views/lazyView";

/**
 * The keys are the tab names, and `initialTab` returns two of them, "friendsNRequests" and
 * "messages", so renaming either here means changing it there. Labels are text keys, not the words
 * shown. Settings has no mark. Only messages and Settings are created ahead.
 */
export const tabs: TabTable = {
  friendsNRequests: {
    concealing: "emptied",
    view: lazyView(() => import("@/contacts/tab/FriendsNRequests"), "FriendsNRequests"),
    label: "CONTACTS",
    icon: "ContactBottom",
    selectedIcon: "ContactSelected",
    mark: { count: (state) => state.spamCount, look: "dot" },
  },
  callLogs: {
    // The tab's button is there while concealing, and a blank page behind it would give the decoy away.
    concealing: "emptied",
    view: lazyView(() => import("@/calls/screens/log/CallLogs"), "CalllLogs"),
    label: "CALLS",
    icon: "CallBottom",
    selectedIcon: "CallSelected",
    mark: { count: (state) => state.callLogsCount, look: "number" },
  },
  messages: {
    concealing: "emptied",
    view: startView(async () => (await import("@/ui/home/HomeScreen")).Messages),
    label: "MESSAGES",
    icon: "ChatBottom",
    selectedIcon: "ChatSelected",
    mark: { count: (state) => state.unreadChatCount, look: "number" },
    createdAhead: true,
  },
  Settings: {
    concealing: "emptied",
    view: lazyView(() => import("@/settings/tab/Setting"), "Setting"),
    label: "SETTINGS",
    icon: "SettingBottom",
    selectedIcon: "SettingSelected",
    createdAhead: true,
  },
};

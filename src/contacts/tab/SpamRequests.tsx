/*
 * Shows the requests in two places, as a list under the contacts tab's filter and as a screen of
 * its own with a header. Both use the same component and so follow changes alike.
 */
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { EmptySpamChats } from "@/ui/home/list/EmptyChatList";
import { ChatComponent } from "@/ui/home/rows/ChatComponent";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useLeave } from "@/ui/shell/navigation/place";
import { TabList } from "./TabList";
import { useStoredList } from "./useStoredList";

/**
 * The tab's filter reads through this as well, to learn whether requests still wait.
 */
export const readRequests = () => dbService.getSpamChats();

/** The chats that strangers have started, newest first. */
export function SpamRequests() {
  return (
    <TabList
      items={useStoredList(readRequests)}
      renderItem={(chat) => <ChatComponent chat={chat} type="requests" />}
      empty={<EmptySpamChats />}
    />
  );
}

export function RequestsScreen() {
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("REQUESTS")} onBack={useLeave()} />
      <SpamRequests />
    </Screen>
  );
}

import { useEffect } from "react";
import { globalState } from "@/core/globalState";
import { isSpecialNumber } from "@/core/helpers/people";
import { appStore, updateConversationSelection, useAppSelector } from "@/core/store";
import { getLastMessageForChatInPreferences } from "@/db/conversations/entries";
import { Screen } from "@/ui/kit/frame/Screen";
import { oncePainted } from "@/ui/kit/oncePainted";
import { useQuietFocusEffect } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useTabBar } from "@/ui/shell/tabs/useTabBar";
import { EMsgTypes } from "@/wire/enums";
import type { ConversationRecord } from "@/wire/records/conversation";
import { HomeHeader } from "./header/HomeHeader";
import { callOffTap, homeDeeds, showPressed } from "./homeDeeds";
import { ConversationList } from "./list/ConversationList";
import { useHomeChats } from "./list/useHomeChats";
import { HomeNotices } from "./notices/HomeNotices";
import { OnBoardingComponent } from "./onboarding/OnBoardingComponent";
import { useOnboarding } from "./onboarding/useOnboarding";

/** The welcome chat and one more: somebody is there to write to. */
const CHATS_AFTER_ONBOARDING = 2;

/** What the team has written since its welcome would lie unseen under the first steps. */
function isNews({ chatId }: ConversationRecord): boolean {
  const last = getLastMessageForChatInPreferences(chatId);
  return last !== null && last.type !== EMsgTypes.marketing && isSpecialNumber(last.user);
}

/** The Messages tab. */
export function Messages({ params }: ScreenProps<"messages">) {
  const { list, reload } = useHomeChats(params?.chats);
  const { showOnboarding, markDone, markTabDone } = useOnboarding("messages");
  const hasRequests = useAppSelector((state) => state.spamCount > 0);
  // The list stands still behind another tab; what has come in since is counted as unread.
  const unread = useAppSelector((state) => state.unreadChatCount);
  const chats = Math.max(list.chats?.length ?? 0, unread);
  // In this order: nobody's thousands of chats are looked through each time that one changes.
  const hasCompany =
    hasRequests || chats >= CHATS_AFTER_ONBOARDING || Boolean(list.chats?.some(isNews));
  const isOnboarding = showOnboarding && !hasCompany;
  useTabBar({ hideUnreadBadge: isOnboarding });

  useEffect(
    () =>
      oncePainted(() => homeDeeds.tell("Starting the home screen", (deeds) => deeds.startHome())),
    [],
  );
  useEffect(() => {
    if (hasCompany) markTabDone();
  }, [hasCompany, markTabDone]);
  useQuietFocusEffect(() => {
    globalState.currentChat = "";
    // Whoever comes straight back from a chat is done with its row.
    showPressed();
    let callOff = () => {};
    let isInFront = true;
    homeDeeds.tell("Showing the chat list", (deeds) => {
      if (isInFront) callOff = deeds.onHomeFocus();
    });
    return () => {
      isInFront = false;
      callOff();
      callOffTap();
      appStore.dispatch(updateConversationSelection(false));
    };
  });

  return (
    <Screen data-testid="home">
      <HomeHeader onErased={reload} />
      <HomeNotices />
      {isOnboarding ? (
        <OnBoardingComponent hideHeader onDone={markDone} />
      ) : (
        <ConversationList list={list} reload={reload} />
      )}
    </Screen>
  );
}

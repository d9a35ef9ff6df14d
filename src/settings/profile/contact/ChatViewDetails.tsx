/*
 * Shows another person's page and picks which actions to offer on it. `useContact` supplies the
 * person and the chat, and until there is a person the page shows a spinner or a way to try again.
 * Then `Profile` works out the offers once and hands them to the groups of rows, so that they all
 * go by the same answer.
 */
import { openRenameDialog } from "@/contacts/rename/openRenameDialog";
import { currentUserNumber } from "@/core/account";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { isFriend } from "@/messaging/friends/lookup";
import { isConversationBlockedOnSS } from "@/services/chat/callCheck";
import { useIsChatClosed } from "@/ui/chat/session/useIsChatClosed";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useNameAway } from "@/ui/kit/frame/useNameAway";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useFocusEffect, useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { ChatRows } from "./ChatRows";
import styles from "./contact.module.css";
import { Identity, titleOf } from "./Identity";
import { OfficialNotes } from "./OfficialNotes";
import { contactKindOf, offersOf } from "./offers";
import { PartingRows } from "./PartingRows";
import { PersonRows } from "./PersonRows";
import { RecentCall } from "./RecentCall";
import { Shortcuts } from "./Shortcuts";
import { type ProfileProps, useContact } from "./useContact";

function useOffers({ person, chatId, chat, params }: ProfileProps) {
  const isLocked = isConversationBlockedOnSS(person);
  // The hook has to stay on the left of the ||. Behind `isLocked` it would be skipped for locked
  // chats, and React needs the same hooks in each render. A locked chat counts as closed as well.
  const isClosed = useIsChatClosed(chatId) || isLocked;
  // Gathers plain facts, so the rules themselves stay in `offersOf`. A null chat means there is
  // none yet, and a route that doesn't say where it came from counts as not opened from a chat.
  const offers = offersOf({
    kind: contactKindOf(person.userNumber, currentUserNumber()),
    isInMyContacts: person.isInMyContacts,
    isNamed: isFriend(person),
    hasChat: chat !== null,
    isFromChat: params.isFromChat ?? false,
    isLocked,
    isClosed,
  });
  return { offers, isClosed };
}

/**
 * A component of its own, because its hooks need a person, and `ChatViewDetails` mounts it only
 * once there is one.
 */
function Profile(props: ProfileProps) {
  const { person, params } = props;
  const { offers, isClosed } = useOffers(props);
  const leave = useLeave();
  // `followName` watches the scrolling. While the large name is in view the header stays blank and
  // without a border, so the name doesn't appear twice.
  const { isNameAway, followName } = useNameAway();

  function rename(): void {
    // Passes the renamed contact back to whoever opened the page, if the route brought a callback.
    openRenameDialog(person, (data) => params.addFriendCallback?.({ status: "USER_UPDATE", data }));
  }
  return (
    <>
      <SettingHeaderComponent
        title={isNameAway ? titleOf(person) : ""}
        restrictHeadingInOneLine
        hideBorder={!isNameAway}
        onBack={leave}
      >
        {offers.rename && <TextButton onClick={rename}>{translateText("EDIT")}</TextButton>}
      </SettingHeaderComponent>
      <ScrollArea className={styles.page} onScroll={followName}>
        <Identity person={person} />
        {offers.shortcuts && <Shortcuts {...props} canSearch={offers.search} />}
        {offers.caution && <OfficialNotes userNumber={person.userNumber} />}
        {params.callLog && <RecentCall call={params.callLog} />}
        <PersonRows {...props} offers={offers} />
        <ChatRows {...props} offers={offers} isClosed={isClosed} />
        <PartingRows {...props} offers={offers} />
      </ScrollArea>
    </>
  );
}

/** Another person's page, with all that can be done about them and the chat with them. */
export function ChatViewDetails({ params }: ScreenProps<"chatViewDetails">) {
  // A person who is there wins over `isMissing`. With neither, the reading still runs and the
  // spinner shows. `read` is what the button for trying again calls.
  const { person, chatId, chat, isMissing, read } = useContact(params);
  const leave = useLeave();
  // Gaining focus does nothing but hand over the inner function, which clears the shared flag when
  // the page loses focus or goes away.
  useFocusEffect(() => () => {
    globalState.activeProfile = false;
  });

  return (
    <Screen data-testid="contactProfile">
      {person ? (
        <Profile person={person} chatId={chatId} chat={chat} params={params} />
      ) : (
        <>
          <SettingHeaderComponent hideBorder onBack={leave} />
          {isMissing ? (
            <EmptyState icon="Contact" text={translateText("PROFILE_NOT_FOUND")}>
              <AppButton onClick={read}>{translateText("TRY_AGAIN")}</AppButton>
            </EmptyState>
          ) : (
            <ActivityIndicator className={styles.wait} />
          )}
        </>
      )}
    </Screen>
  );
}

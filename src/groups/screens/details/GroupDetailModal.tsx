import { useEffect, useRef } from "react";
import { inBackground } from "@/core/debugLog";
import { emitModalData } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { groupStanding } from "@/groups/standing";
import { isMuteOn } from "@/messaging/chats/muted";
import { setFavorite } from "@/services/contacts/favorites";
import { toggleMute } from "@/ui/home/actions/mute";
import { attempt } from "@/ui/kit/attempt";
import { ProfileButton } from "@/ui/kit/buttons/ProfileButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useNameAway } from "@/ui/kit/frame/useNameAway";
import { isMotionWelcome } from "@/ui/kit/motion";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useByClock } from "@/ui/kit/useByClock";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useUnsaved } from "@/ui/shell/navigation/useUnsaved";
import { openGroupLooks, openMemberPicker } from "../openers";
import { useGroupRow } from "../useGroupRow";
import { AdminBlock } from "./AdminBlock";
import styles from "./details.module.css";
import { Farewell } from "./Farewell";
import { GroupDescription } from "./GroupDescription";
import { GroupPicture } from "./GroupPicture";
import { MemberList } from "./MemberList";
import { usePickedPicture } from "./usePickedPicture";

const goBack = () => navigationEmit({ type: "goback" });

export function GroupDetailModal({ params }: ScreenProps<"groupDetailModal">) {
  const { groupId, onSearch } = params;
  const group = useGroupRow(groupId);
  const muted = useByClock(() => group !== null && isMuteOn(group));
  const { isNameAway, followName } = useNameAway();
  const members = useRef<HTMLDivElement>(null);
  const { picked, isUnsaved, pick, save } = usePickedPicture(groupId);
  // Only the admin who invites somebody, or makes a link, hears of that at once.
  useEffect(() => inBackground("Reading a group again", groupActions.refresh(groupId)), [groupId]);

  const leave = useUnsaved({ isChanged: isUnsaved, save: () => void save(), leave: goBack });

  if (!group) {
    return (
      <Screen>
        <SettingHeaderComponent onBack={goBack} />
      </Screen>
    );
  }
  const { groupName, groupDescription, isFavorite } = group;
  const isAdmin = groupStanding(group) === "admin";

  function edit(): void {
    emitModalData("EditGroupProfileModal", true, {
      groupId,
      name: groupName,
      description: groupDescription,
    });
  }

  return (
    <Screen>
      <SettingHeaderComponent
        title={isNameAway ? groupName : ""}
        restrictHeadingInOneLine
        hideBorder={!isNameAway}
        onBack={leave}
      >
        {isAdmin && !isUnsaved && <TextButton onClick={edit}>{translateText("EDIT")}</TextButton>}
        {isAdmin && isUnsaved && <TextButton onClick={save}>{translateText("SAVE")}</TextButton>}
      </SettingHeaderComponent>
      <ScrollArea className={styles.page} onScroll={followName}>
        <header className={styles.head}>
          <GroupPicture group={group} isAdmin={isAdmin} picked={picked} onPick={pick} />
          <h1 dir="auto">{groupName}</h1>
        </header>
        <nav className={styles.actions}>
          <ProfileButton iconName="Message" text={translateText("CHAT")} onClick={goBack} />
          <ProfileButton
            iconName="Media"
            text={translateText("MEDIA")}
            onClick={() =>
              navigationEmit({
                type: "navigate",
                routeName: Screens.chatMedia,
                params: { chatId: groupId },
              })
            }
          />
          {isAdmin && (
            <ProfileButton
              iconName="addContact"
              text={translateText("ADD")}
              onClick={() => openMemberPicker(groupId)}
            />
          )}
          {onSearch && (
            <ProfileButton
              iconName="search"
              text={translateText("SEARCH")}
              onClick={() => {
                goBack();
                onSearch();
              }}
            />
          )}
        </nav>
        <GroupDescription group={group} isAdmin={isAdmin} />
        <Block>
          <SettingListItem
            iconName={isFavorite ? "favoriteFilled" : "favoriteUnFilled"}
            text={translateText(isFavorite ? "REMOVE_FROM_FAV" : "ADD_TO_FAV")}
            DontShowArrow
            onClick={() => attempt("Marking a favourite", () => setFavorite(groupId, !isFavorite))}
          />
          <SettingListItem
            iconName={muted ? "Bell-01" : "Bell-Off-01"}
            text={translateText(muted ? "UNMUTE" : "MUTE")}
            DontShowArrow
            onClick={() => attempt("Muting a group", () => toggleMute(groupId))}
          />
          <SettingListItem
            iconName="ChatTheme"
            text={translateText("CHAT_THEME")}
            onClick={() => openGroupLooks(group)}
          />
        </Block>
        {isAdmin && <AdminBlock group={group} />}
        <div ref={members}>
          <MemberList group={group} isAdmin={isAdmin} />
        </div>
        <Farewell
          group={group}
          showMembers={() =>
            members.current?.scrollIntoView({ behavior: isMotionWelcome() ? "smooth" : "auto" })
          }
        />
      </ScrollArea>
    </Screen>
  );
}

import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { reportGroup } from "@/contacts/report/reportActions";
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { emitModalData } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { isMuteOn } from "@/messaging/chats/settings";
import { setFavorite } from "@/services/contacts/favorites";
import { askToEraseInGroup } from "@/ui/home/actions/eraseInGroup";
import { toggleMute } from "@/ui/home/actions/mute";
import { attempt } from "@/ui/kit/attempt";
import { GroupAvatar } from "@/ui/kit/avatar/Avatar";
import { fullPictureOf } from "@/ui/kit/avatar/avatarRules";
import { ProfileButton } from "@/ui/kit/buttons/ProfileButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { classNames } from "@/ui/kit/classNames";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useNameAway } from "@/ui/kit/frame/useNameAway";
import { Icon } from "@/ui/kit/icons/Icon";
import { Block, SettingListItem, SettingSwitch } from "@/ui/kit/rows/SettingListItem";
import { useBlobAddress } from "@/ui/kit/useBlobAddress";
import { watchSize } from "@/ui/kit/watchSize";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useUnsaved } from "@/ui/shell/navigation/useUnsaved";
import { WHOCANPOSTINGROUP } from "@/wire/enums";
import type { ChatDetails } from "@/wire/records/conversation";
import { openGroupLooks, openGroupScreen, openMemberPicker } from "../openers";
import { useGroupRow } from "../useGroupRow";
import styles from "./details.module.css";
import { askToDelete, askToLeave } from "./leaving";
import { MemberList } from "./MemberList";
import { offerPicture, savePicture } from "./picture";

const goBack = () => navigationEmit({ type: "goback" });
const leaveBoth = () => navigationEmit({ type: "poptotop" });

/** Two lines of it, and the rest on demand. */
function Description({ text }: { text: string }) {
  const [isOpen, setOpen] = useState(false);
  const [isLong, setLong] = useState(false);
  const shown = useRef<HTMLParagraphElement>(null);
  useLayoutEffect(() => {
    const lines = shown.current;
    // An open description shows all its lines, so its height doesn't tell whether it is long.
    if (!lines || isOpen) return;
    return watchSize([lines], () => setLong(lines.scrollHeight > lines.clientHeight));
  }, [isOpen]);
  return (
    <div className={styles.description}>
      <p ref={shown} className={classNames("selectable", !isOpen && styles.short)} dir="auto">
        {text}
      </p>
      {isLong && (
        <TextButton aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {translateText(isOpen ? "SHOW_LESS" : "GROUP_READ_MORE")}
        </TextButton>
      )}
    </div>
  );
}

function AdminBlock({ group }: { group: ChatDetails }) {
  const { chatId, pendingRequests, rejectedRequests, whoCanPost } = group;
  const isRestricted = whoCanPost === WHOCANPOSTINGROUP.ADMIN_ONLY;
  return (
    <Block>
      <SettingListItem
        iconName="Link"
        text={translateText("INVITE_TO_GROUP_VIA_LINK")}
        onClick={() => openGroupScreen("groupLink", chatId)}
      />
      {pendingRequests.length + rejectedRequests.length > 0 && (
        <SettingListItem
          iconName="PendingMembers"
          text={translateText("PENDING_REQUESTS")}
          forceShowRedDot={pendingRequests.length > 0}
          onClick={() => openGroupScreen("GroupPendingRequests", chatId)}
        />
      )}
      <SettingSwitch
        iconName="Message"
        text={translateText("ONLY_ADMINS_CAN_POST")}
        defaultValue={isRestricted}
        controlled
        callback={(isOn) =>
          attempt("Restricting a group", () =>
            groupActions.setWhoCanPost(
              chatId,
              isOn ? WHOCANPOSTINGROUP.ADMIN_ONLY : WHOCANPOSTINGROUP.EVERYONE,
            ),
          )
        }
      />
    </Block>
  );
}

interface Picked {
  photo: Blob;
  isSaved: boolean;
}

interface PictureProps {
  group: ChatDetails;
  isAdmin: boolean;
  picked: Picked | undefined;
  onPick(photo: Blob | undefined): void;
}

function Picture({ group, isAdmin, picked, onPick }: PictureProps) {
  const address = useBlobAddress(picked?.photo);
  return (
    <button
      type="button"
      aria-label={translateText("GROUP_PICTURE")}
      className={styles.picture}
      disabled={!isAdmin && !fullPictureOf(group)}
      onClick={() =>
        attempt("Changing a group's picture", () => offerPicture(group, isAdmin, onPick))
      }
    >
      <GroupAvatar group={group} size={104} />
      {address && (
        <img
          src={address}
          alt={translateText("CHOSEN_PICTURE")}
          className={classNames(styles.picked, picked?.isSaved && styles.saved)}
        />
      )}
      {isAdmin && <Icon name="Cam" size={18} className={styles.camera} />}
    </button>
  );
}

interface FarewellProps {
  group: ChatDetails;
  isMember: boolean;
  isAdmin: boolean;
  showMembers(): void;
}

function Farewell({ group, isMember, isAdmin, showMembers }: FarewellProps) {
  const showChat = useLeave();

  async function erase(): Promise<void> {
    await attempt("Erasing in a group", async () => {
      if (await askToEraseInGroup(group, { leadsToChat: true })) showChat?.();
    });
  }
  async function go(what: string, ask: () => Promise<boolean>): Promise<void> {
    await attempt(what, async () => {
      if (await ask()) leaveBoth();
    });
  }
  return (
    <Block>
      <SettingListItem
        iconName="Erase"
        text={translateText("ERASE_MESSAGES")}
        DontShowArrow
        onClick={erase}
      />
      {isMember && (
        <SettingListItem
          iconName="SignoutRed"
          destructive
          text={translateText("LEAVE_GROUP")}
          DontShowArrow
          onClick={() => go("Leaving a group", () => askToLeave(group, showMembers))}
        />
      )}
      <SettingListItem
        iconName="DeleteRed"
        destructive
        text={translateText("DELETE_GROUP")}
        DontShowArrow
        onClick={() => go("Deleting a group", () => askToDelete(group))}
      />
      {!isAdmin && (
        <SettingListItem
          iconName="Report"
          destructive
          text={translateText("REPORT")}
          onClick={() => reportGroup(group)}
        />
      )}
    </Block>
  );
}

function describe({ chatId }: ChatDetails): void {
  emitModalData("GroupDescriptionModal", true, {
    closeCallBack: () => emitModalData("GroupDescriptionModal", false),
    onDescriptionUpdate: (description) => groupActions.setProfile(chatId, { description }),
  });
}

export function GroupDetailModal({ params }: ScreenProps<"groupDetailModal">) {
  const { groupId, onSearch } = params;
  const group = useGroupRow(groupId);
  const { isNameAway, followName } = useNameAway();
  const members = useRef<HTMLDivElement>(null);
  const [picked, setPicked] = useState<Picked>();
  const me = currentUserNumber();
  // Only the admin who invites somebody, or makes a link, hears of that at once.
  useEffect(() => inBackground("Reading a group again", groupActions.refresh(groupId)), [groupId]);

  const unsaved = picked?.isSaved ? undefined : picked?.photo;
  async function save(): Promise<void> {
    if (!unsaved) return;
    await attempt("Saving a group's picture", async () => {
      await savePicture(groupId, unsaved);
      setPicked({ photo: unsaved, isSaved: true });
    });
  }
  const leave = useUnsaved({
    isChanged: unsaved !== undefined,
    save: () => void save(),
    leave: goBack,
  });

  if (!group) {
    return (
      <Screen>
        <SettingHeaderComponent onBack={goBack} />
      </Screen>
    );
  }
  const { groupName, groupDescription, isFavorite } = group;
  const muted = isMuteOn(group);
  const isMember = group.chatContainIDs.includes(me);
  const isAdmin = isMember && group.admin.includes(me);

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
        {isAdmin && !unsaved && <TextButton onClick={edit}>{translateText("EDIT")}</TextButton>}
        {isAdmin && unsaved && <TextButton onClick={save}>{translateText("SAVE")}</TextButton>}
      </SettingHeaderComponent>
      <ScrollArea className={styles.page} onScroll={followName}>
        <header className={styles.head}>
          <Picture
            group={group}
            isAdmin={isAdmin}
            picked={picked}
            onPick={(photo) => setPicked(photo && { photo, isSaved: false })}
          />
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
        {groupDescription && <Description key={groupDescription} text={groupDescription} />}
        {isAdmin && !groupDescription && (
          <TextButton onClick={() => describe(group)}>
            {translateText("ADD_GROUP_DESCRIPTION")}
          </TextButton>
        )}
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
          isMember={isMember}
          isAdmin={isAdmin}
          showMembers={() => members.current?.scrollIntoView({ behavior: "smooth" })}
        />
      </ScrollArea>
    </Screen>
  );
}

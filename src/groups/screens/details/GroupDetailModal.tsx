/*
 * Lays out a group's page from the row that `useGroupRow` gives, and asks for a fresh copy when
 * the page opens. A picture picked in `GroupPicture` lives in `usePickedPicture`, and while it is
 * unsaved the header offers Save instead of Edit. The ways off the page through the header, the
 * Chat and Search shortcuts and `Farewell` go through `useWaysOut`, so they share one check for
 * that picture. Admin rights are worked out here once and passed down to the blocks that need
 * them.
 */
import { useEffect, useRef } from "react";
import { inBackground } from "@/core/debugLog";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { groupStanding } from "@/groups/standing";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useNameAway } from "@/ui/kit/frame/useNameAway";
import { isMotionWelcome } from "@/ui/kit/motion";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useWaysOut } from "@/ui/shell/navigation/useUnsaved";
import { useGroupRow } from "../useGroupRow";
import { AdminBlock } from "./AdminBlock";
import styles from "./details.module.css";
import { Farewell } from "./Farewell";
import { GroupDescription } from "./GroupDescription";
import { GroupPicture } from "./GroupPicture";
import { MemberList } from "./MemberList";
import { OwnBlock } from "./OwnBlock";
import { Shortcuts } from "./Shortcuts";
import { usePickedPicture } from "./usePickedPicture";

export function GroupDetailModal({ params }: ScreenProps<"groupDetailModal">) {
  const { groupId, onSearch } = params;
  const group = useGroupRow(groupId);
  // `followName` listens to the scrolling, and the header repeats the group's name only while
  // `isNameAway` holds, so the name isn't shown twice.
  const { isNameAway, followName } = useNameAway();
  // Marks the place of the member list, so that `Farewell` can scroll to it when another admin has
  // to be named.
  const members = useRef<HTMLDivElement>(null);
  const { picked, isUnsaved, pick, save } = usePickedPicture(groupId);
  // Only the admin who invites somebody, or makes a link, hears of that at once.
  useEffect(() => inBackground("Reading a group again", groupActions.refresh(groupId)), [groupId]);

  // A missing group counts as not being admin. This has to be settled above the early return,
  // because `useWaysOut` needs it and hooks must run in the same order at each render.
  const isAdmin = group !== null && groupStanding(group) === "admin";
  const goBack = useLeave();
  // `leave` goes back, while `leaveFor` takes another destination, here the chat's search, under
  // the same check.
  const { leave, leaveFor } = useWaysOut({
    // Nobody else could save it, nor anybody once the group has gone.
    isChanged: isUnsaved && isAdmin,
    // `goOn` is handed to `save` for what follows the saving. The header's Save button passes
    // nothing, as nobody is leaving then.
    save: (goOn) => void save(goOn),
    leave: goBack,
  });

  // Without a group there is just a header to go back with. It uses `goBack` directly, since
  // `isAdmin` is false here and no picture could be saved.
  if (!group) {
    return (
      <Screen>
        <SettingHeaderComponent onBack={goBack} />
      </Screen>
    );
  }
  const { groupName, groupDescription } = group;

  // Hands over the present name and description, so the form can start from them.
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
        {isAdmin && isUnsaved && (
          <TextButton onClick={() => save()}>{translateText("SAVE")}</TextButton>
        )}
      </SettingHeaderComponent>
      <ScrollArea className={styles.page} onScroll={followName}>
        <header className={styles.head}>
          <GroupPicture group={group} isAdmin={isAdmin} picked={picked} onPick={pick} />
          <h1 dir="auto">{groupName}</h1>
        </header>
        <Shortcuts
          groupId={groupId}
          isAdmin={isAdmin}
          showChat={leave}
          onSearch={onSearch && (() => leaveFor(onSearch))}
        />
        <GroupDescription group={group} isAdmin={isAdmin} />
        <OwnBlock group={group} />
        {isAdmin && <AdminBlock group={group} />}
        <div ref={members}>
          <MemberList group={group} isAdmin={isAdmin} />
        </div>
        <Farewell
          group={group}
          showChat={leave}
          showMembers={() =>
            members.current?.scrollIntoView({ behavior: isMotionWelcome() ? "smooth" : "auto" })
          }
        />
      </ScrollArea>
    </Screen>
  );
}

/*
 * Lists contacts and groups as rows that can be ticked, and reports the outcome through the
 * `callBack` in the route's parameters. A hook joins the contacts with a single read of the groups
 * into one list, keyed by `userNumber`, which for a group holds its chat's id. The selection lives
 * in the component's state until the share button or the back button ends the screen. Both of them
 * report first and then go back.
 */
import { useEffect, useState } from "react";
import { EmptyFriends } from "@/contacts/list/EmptyFriends";
import { useContacts } from "@/contacts/list/useContacts";
import { isConcealing } from "@/core/appLock";
import { inBackground } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { FirstCharComponent, GroupAvatar } from "@/ui/kit/avatar/Avatar";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { ListRow } from "@/ui/kit/rows/ListRow";
import { VirtualList } from "@/ui/kit/rows/VirtualList";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";

/** A contact, or a group under its chat's id. */
export type ForwardTarget =
  | { userNumber: string; userName: string; friend: FriendProfile }
  | { userNumber: string; userName: string; group: ConversationRecord };

/**
 * Merged into the navigation module's own interface. The key has to match the name given to
 * `ScreenProps` below.
 */
declare module "@/core/navigation" {
  interface RouteParams {
    forwardMessageComponent: {
      /** The person who isn't offered. */
      contactInfo: { userNumber: string };
      /** Nothing can be handed back. */
      isRequest?: boolean;
      /**
       * Gets the targets in the order in which they were ticked, or "close" when the person goes
       * back. The list isn't empty, because the share button appears with the first choice.
       */
      callBack?(chosen: readonly ForwardTarget[] | "close"): void;
    };
  }
}

function useTargets(left: string): { targets: ForwardTarget[]; isLoading: boolean } {
  const { contacts, isLoading } = useContacts();
  const [groups, setGroups] = useState<readonly ConversationRecord[]>([]);
  // Runs once, when the screen appears, so a group that is added later isn't listed. While the app
  // is concealing, the read is skipped and the list has no groups.
  useEffect(() => {
    if (isConcealing()) return;
    inBackground("Reading the groups", dbService.getAllGroups().then(setGroups));
  }, []);
  const people = contacts.filter(
    ({ userNumber, isBlockedByFriend }) => userNumber !== left && !isBlockedByFriend,
  );
  const targets: ForwardTarget[] = [
    ...people.map((friend) => ({
      userNumber: friend.userNumber,
      userName: friend.userName,
      friend,
    })),
    ...groups.map((group) => ({ userNumber: group.chatId, userName: group.groupName, group })),
  ];
  // `isLoading` speaks for the contacts alone. Groups join the list when their own read resolves.
  return { targets, isLoading };
}

/** Any number of contacts and groups, for the screen that asked. It sends nothing itself. */
export function ForwardMessageComponent({ params }: ScreenProps<"forwardMessageComponent">) {
  const { contactInfo, isRequest = false, callBack } = params;
  const { targets, isLoading } = useTargets(contactInfo.userNumber);
  const [chosen, setChosen] = useState<readonly ForwardTarget[]>([]);

  function toggle(target: ForwardTarget): void {
    // A shorter list means that the target was in it. With A and B chosen, a tap on A leaves B, 1
    // of 2, and that is kept; a tap on C removes nothing, so C is added at the end.
    const others = chosen.filter(({ userNumber }) => userNumber !== target.userNumber);
    setChosen(others.length < chosen.length ? others : [...chosen, target]);
  }

  function answer(result: readonly ForwardTarget[] | "close"): void {
    callBack?.(result);
    navigationEmit({ type: "goback" });
  }

  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText(isRequest ? "REQUESTS" : "CONTACTS")}
        onBack={() => answer("close")}
      >
        {!isRequest && chosen.length > 0 && (
          <IconButton name="Share" label={translateText("SHARE")} onClick={() => answer(chosen)} />
        )}
      </SettingHeaderComponent>
      <VirtualList
        items={targets}
        keyOf={({ userNumber }) => userNumber}
        renderItem={(target) => {
          // Compared by number and not by object, since the targets are built anew on each render.
          const isChosen = chosen.some(({ userNumber }) => userNumber === target.userNumber);
          return (
            <ListRow
              leading={
                "group" in target ? (
                  <GroupAvatar group={target.group} />
                ) : (
                  <FirstCharComponent user={target.friend} />
                )
              }
              title={target.userName}
              choice={<AnimatedRadioButton isSelected={isChosen} />}
              aria-pressed={isChosen}
              onClick={() => toggle(target)}
            />
          );
        }}
        empty={!isLoading && <EmptyFriends />}
      />
    </Screen>
  );
}

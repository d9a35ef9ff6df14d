/*
 * Shows the sheet of actions for one group: muting, erasing messages, leaving and deleting.
 * `optionsFor` builds the list from the group and its mute state at each render, and the sheet
 * draws a row for each entry. A tap closes the sheet and then runs the entry's `run` inside
 * `attempt`. The sheet also closes by itself when a change to the chat turns out to have removed
 * it.
 */
import { currentUserNumber } from "@/core/account";
import { emitModalData, type PropsOfModal } from "@/core/modals";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { isMuteOn } from "@/messaging/chats/muted";
import { askToEraseInGroup } from "@/ui/home/actions/eraseInGroup";
import { toggleMute } from "@/ui/home/actions/mute";
import { attempt } from "@/ui/kit/attempt";
import { GroupAvatar } from "@/ui/kit/avatar/Avatar";
import type { IconName } from "@/ui/kit/icons/Icon";
import { GroupOptionItem, OptionGroup } from "@/ui/kit/rows/GroupOptionItem";
import { useByClock } from "@/ui/kit/useByClock";
import { useChatChange } from "@/ui/kit/useChatChange";
import type { ChatDetails } from "@/wire/records/conversation";
import { useGroupRow } from "../useGroupRow";
import styles from "./details.module.css";
import { askToDelete, askToLeaveFromList } from "./leaving";

declare module "@/core/modals" {
  interface ModalProps {
    groupOptionsModal: { groupId: string; callBack?(): void };
  }
}

const close = () => emitModalData("groupOptionsModal", false);

/**
 * `run` takes the group as its argument, so `askToLeaveFromList` and `askToDelete` fit in
 * unwrapped. What their promise yields is of no use here, hence `unknown`.
 */
interface Option {
  text: TextKey;
  icon: IconName;
  destructive?: true;
  run(group: ChatDetails): Promise<unknown>;
}

/**
 * Leaving is offered only to somebody still in `chatContainIDs`: a member gets four options, and
 * one who has left gets three, with deleting still among them. The mute entry names what a tap
 * will do, so a muted group reads `UNMUTE`.
 */
function optionsFor(group: ChatDetails, muted: boolean): Option[] {
  const leave: Option = {
    text: "LEAVE_GROUP",
    icon: "SignoutRed",
    destructive: true,
    run: askToLeaveFromList,
  };
  return [
    {
      text: muted ? "UNMUTE" : "MUTE",
      icon: muted ? "Bell-01" : "Bell-Off-01",
      run: ({ chatId }) => toggleMute(chatId),
    },
    {
      text: "ERASE_MESSAGES",
      icon: "Erase",
      destructive: true,
      run: (group) => askToEraseInGroup(group),
    },
    ...(group.chatContainIDs.includes(currentUserNumber()) ? [leave] : []),
    { text: "DELETE_GROUP", icon: "DeleteRed", destructive: true, run: askToDelete },
  ];
}

/** What a group's row in the chat list offers behind "More". */
export function GroupOptionsModal({ groupId }: PropsOfModal<"groupOptionsModal">) {
  const group = useGroupRow(groupId);
  // The hook runs before the check for a missing group, so a null group has to be handled here and
  // counts as not muted.
  const muted = useByClock(() => group !== null && isMuteOn(group));

  // Asks the database instead of trusting `group`, which belongs to an earlier render. A change
  // that leaves the conversation in place keeps the sheet open.
  async function closeIfGone(): Promise<void> {
    if (!(await dbService.getConversationsbyId(groupId))) close();
  }
  useChatChange(groupId, closeIfGone);
  if (!group) return null;
  return (
    <div className={styles.sheet}>
      <header className={styles.who}>
        <GroupAvatar group={group} size={48} />
        <b className="one-line grow" dir="auto">
          {group.groupName}
        </b>
      </header>
      <OptionGroup className={styles.options}>
        {optionsFor(group, muted).map(({ text, icon, destructive, run }) => (
          <GroupOptionItem
            key={text}
            buttonText={translateText(text)}
            iconName={icon}
            destructive={destructive === true}
            onClick={() => {
              // Closed before the action starts, since leaving and deleting put up a question of
              // their own.
              close();
              void attempt(`The group's option ${text}`, () => run(group));
            }}
          />
        ))}
      </OptionGroup>
    </div>
  );
}

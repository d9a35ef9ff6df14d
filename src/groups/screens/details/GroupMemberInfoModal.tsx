/*
 * Shows a sheet about one member of a group, with his name, call buttons where a call is possible,
 * and the options that `memberOptions` grants the current user. `memberOptions` decides which
 * options appear, and `MEMBER_CHOICES` says how each looks, what it asks and what it runs. A tap
 * goes through `choose`, which closes the sheet, asks if the option has a question, and then runs
 * it.
 */
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isSpecialNumber } from "@/core/helpers/people";
import { emitModalData, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { hasSavedName, nameOf } from "@/ui/chat/bubbles/people/names";
import { usePerson } from "@/ui/chat/bubbles/people/usePerson";
import { CallButtons } from "@/ui/chat/header/CallButtons";
import { attempt } from "@/ui/kit/attempt";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { classNames } from "@/ui/kit/classNames";
import { GroupOptionItem, OptionGroup } from "@/ui/kit/rows/GroupOptionItem";
import { formatNumber } from "@/wire/numbers";
import { useGroupRow } from "../useGroupRow";
import styles from "./details.module.css";
import { MEMBER_CHOICES } from "./memberChoices";
import { type MemberOption, memberOptions } from "./memberRules";

declare module "@/core/modals" {
  interface ModalProps {
    GroupMemberInfoModal: { groupId: string; userNumber: string; callBack?(): void };
  }
}

const close = () => emitModalData("GroupMemberInfoModal", false);

/**
 * `BLOCK` covers both directions: it is labelled `UNBLOCK` for a member who is already blocked,
 * while the option and its `run` stay the same.
 */
export function GroupMemberInfoModal({
  groupId,
  userNumber,
}: PropsOfModal<"GroupMemberInfoModal">) {
  const group = useGroupRow(groupId);
  const member = usePerson(userNumber);
  // Nothing is drawn until both the group and the person are known. The hooks stand above this
  // line, because they must run at each render.
  if (!group || !member) return null;
  const name = nameOf(member);
  // A block in either direction takes the call buttons away, and so does a special number.
  const canCall =
    !isSpecialNumber(userNumber) && !member.isBlockedByMe && !member.isBlockedByFriend;

  // Works with the group and member of the render that was tapped, so it can go on after the sheet
  // has closed.
  async function choose(option: MemberOption): Promise<void> {
    // The check above doesn't narrow the types inside a function declaration, so it is repeated
    // for the compiler.
    if (!group || !member) return;
    const { question, destructive, run } = MEMBER_CHOICES[option];
    // The sheet goes first, so that it isn't still open beside the question or whatever `run`
    // opens.
    close();
    if (question) {
      const [text, yes] = question;
      const isSure = await alertService.ask({
        title: "Yarvo",
        message: translateText(text, name),
        confirmText: translateText(yes),
        style: destructive ? "destructive" : "default",
      });
      // A refusal ends it here, before `run` has been called, so nothing has changed.
      if (!isSure) return;
    }
    await attempt(`The member's option ${option}`, () => run(group, member));
  }

  return (
    <div className={styles.sheet}>
      <header className={styles.who}>
        <FirstCharComponent user={member} size={48} />
        <span className="grow">
          <b className={classNames("one-line", !hasSavedName(member) && styles.unsaved)} dir="auto">
            {name}
          </b>
          {member.hideQuon && <small className="quon">{formatNumber(userNumber)}</small>}
        </span>
        {canCall && <CallButtons person={member} />}
      </header>
      <OptionGroup className={styles.options}>
        {memberOptions(group, currentUserNumber(), userNumber).map((option) => (
          <GroupOptionItem
            key={option}
            buttonText={translateText(
              option === "BLOCK" && member.isBlockedByMe ? "UNBLOCK" : option,
            )}
            iconName={MEMBER_CHOICES[option].icon}
            destructive={MEMBER_CHOICES[option].destructive === true}
            onClick={() => choose(option)}
          />
        ))}
      </OptionGroup>
    </div>
  );
}

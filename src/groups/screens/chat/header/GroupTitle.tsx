/*
 * Draws the header's title as one button that opens the group's details: avatar, name and a line
 * of up to four members. Each member is a component of its own, since the hook `usePerson` takes
 * one number at a time and can't be called in a loop of changing length.
 */
import { Fragment } from "react";
import { translateText } from "@/core/texts";
import { memberNameOf } from "@/ui/chat/bubbles/people/names";
import { usePerson } from "@/ui/chat/bubbles/people/usePerson";
import { DetailLine } from "@/ui/chat/header/DetailLine";
import headerStyles from "@/ui/chat/header/header.module.css";
import { GroupAvatar } from "@/ui/kit/avatar/Avatar";
import { openGroupDetails } from "../../openers";
import { useGroup, useGroupSession } from "../context";
import { isUnseen, sizeText } from "../size";

const NAMED_MEMBERS = 4;

/**
 * "  Anna Lee" gives "Anna", and a blank name gives "".
 */
const firstWord = (name: string) => name.trim().split(/\s/)[0] ?? "";

function MemberName({ userNumber, isMe }: { userNumber: string; isMe: boolean }) {
  // Called before the return for `isMe`, because hooks must run in the same order at each drawing.
  const member = usePerson(userNumber);
  if (isMe) return translateText("ME");
  return member ? firstWord(memberNameOf(member)) : "";
}

function Members() {
  const me = useGroup((state) => state.me);
  const group = useGroup(({ chat }) => chat);
  const members = group.chatContainIDs;
  // Between two people the reader is named too, so that the line isn't a single name.
  const shown = members.length > 2 ? members.filter((member) => member !== me) : members;
  // Five shown members A to E read "A, B, C, D, …": the fourth keeps its comma, as the last of
  // `shown` is E.
  return (
    <span className={`${headerStyles.detail} one-line`} data-testid="groupHeader_members">
      {shown.slice(0, NAMED_MEMBERS).map((member) => (
        <Fragment key={member}>
          <bdi>
            <MemberName userNumber={member} isMe={member === me} />
          </bdi>
          {member !== shown.at(-1) && ", "}
        </Fragment>
      ))}
      {shown.length > NAMED_MEMBERS && "…"}
      {isUnseen(group) && sizeText(group)}
    </span>
  );
}

export function GroupTitle() {
  const session = useGroupSession();
  const group = useGroup(({ chat }) => chat);
  return (
    <button
      type="button"
      className={headerStyles.title}
      data-testid="groupHeader_View_1"
      onClick={() => openGroupDetails(group.chatId, session.openSearch)}
    >
      <GroupAvatar group={group} size={38} className={headerStyles.portrait} />
      <span className={headerStyles.lines}>
        <span className={`${headerStyles.name} one-line`} dir="auto">
          {group.groupName}
        </span>
        <DetailLine>
          <Members />
        </DetailLine>
      </span>
    </button>
  );
}

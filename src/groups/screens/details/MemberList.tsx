/*
 * Lists a group's members under a heading with their number, those online first, and folds a long
 * list down to its beginning. `listedMembers` decides who belongs in the list, and `useOnline`
 * keeps a set of those online that reorders it as presence changes. Each person is drawn by
 * `MemberRow`, and an admin also gets a row for adding people.
 */
import { useEffect, useState } from "react";
import { allOf } from "@/core/events";
import { translateText } from "@/core/texts";
import { watchPresence } from "@/ui/chat/pair/header/presence";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import type { ChatDetails } from "@/wire/records/conversation";
import { isUnseen } from "../chat/size";
import { openMemberPicker } from "../openers";
import styles from "./details.module.css";
import { MemberRow } from "./MemberRow";
import { listedMembers } from "./memberRules";

/**
 * With 8 members, five rows are shown and the last row offers 3 more. With five or fewer, `hidden`
 * is zero or below and that row is left out.
 */
const SHOWN_AT_FIRST = 5;

/** The members who are online. Everybody is asked about once, when the page opens. */
function useOnline(members: readonly string[]): ReadonlySet<string> {
  const [online, setOnline] = useState<ReadonlySet<string>>(new Set());
  // State keeps the first array for good. The effect depends on it, so a new array from a later
  // render doesn't stop and restart all the watching.
  const [watched] = useState(members);
  useEffect(() => {
    const stops = watched.map((member) =>
      watchPresence(member, ({ is }) =>
        setOnline((before) => {
          // Returning the same set tells React that nothing changed, which spares a render when a
          // presence is merely repeated.
          if (before.has(member) === (is === "online")) return before;
          // React compares sets by identity, so a change has to go into a copy; altering `before`
          // itself would go unnoticed.
          const now = new Set(before);
          if (is === "online") now.add(member);
          else now.delete(member);
          return now;
        }),
      ),
    );
    // Joins the separate stops into the effect's one cleanup, so no watch outlives the list.
    return allOf(...stops);
  }, [watched]);
  return online;
}

export function MemberList({ group, isAdmin }: { group: ChatDetails; isAdmin: boolean }) {
  const [isExpanded, setExpanded] = useState(false);
  const members = listedMembers(group);
  const online = useOnline(members);
  // Two filters keep the given order within each half: of A, B and C with only C online, the
  // result is C, A, B.
  const ordered = [
    ...members.filter((member) => online.has(member)),
    ...members.filter((member) => !online.has(member)),
  ];
  const hidden = members.length - SHOWN_AT_FIRST;
  const shown = isExpanded ? ordered : ordered.slice(0, SHOWN_AT_FIRST);
  // Those who declined keep their row but don't count as members in the heading.
  const listed = members.filter((member) => !group.rejectedUsers.includes(member)).length;
  // Where `isUnseen` holds, the group's own `memberCount` is used instead of counting the list.
  const count = isUnseen(group) ? group.memberCount : listed;

  return (
    <Block title={`${translateText("MEMBERS")} (${count})`}>
      {isAdmin && (
        <SettingListItem
          iconName="addContact"
          text={translateText("ADD_MEMBERS")}
          onClick={() => openMemberPicker(group.chatId)}
        />
      )}
      {shown.map((member) => (
        <MemberRow key={member} group={group} userNumber={member} isOnline={online.has(member)} />
      ))}
      {hidden > 0 && (
        <SettingListItem
          text={isExpanded ? translateText("SHOW_LESS") : translateText("SEE_MORE", hidden)}
          DontShowArrow
          className={styles.more}
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
        />
      )}
    </Block>
  );
}

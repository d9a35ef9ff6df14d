/*
 * Draws the card that fills a group's chat while it has no messages. Its strips list members and
 * open invitations, each person drawn by a component that looks him up by number, and a press on a
 * strip's head opens the group's details. Admins get two steps, which lead to the member picker
 * and to sharing a link; others get the member strip and the group's age. While the reader isn't a
 * member, the group is read again whenever the socket connects.
 */
import { useEffect } from "react";
import { inBackground } from "@/core/debugLog";
import { useIsSocketConnected } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { timeDifference } from "@/messaging/control/notices/timeDifference";
import { createShareUrlForGroup } from "@/services/links/sharing";
import { memberNameOf } from "@/ui/chat/bubbles/people/names";
import { usePerson } from "@/ui/chat/bubbles/people/usePerson";
import { FirstCharComponent, GroupAvatar } from "@/ui/kit/avatar/Avatar";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import { useKeyboardOpen } from "@/ui/shell/keyboard";
import type { ChatDetails } from "@/wire/records/conversation";
import { usersOf } from "@/wire/records/conversation";
import { openGroupDetails, openMemberPicker } from "../../openers";
import { useGroup, useGroupSession } from "../context";
import { isGroupAdmin } from "../kind";
import { isUnseen, sizeText } from "../size";
import styles from "./intro.module.css";

/** Invited, and neither in nor withdrawn. */
function pendingInvites(group: ChatDetails, me: string): string[] {
  const { chatContainIDs, removedRequests, leftUsers, creator } = group;
  // `leaving` keeps a number in `users`, so those who left must be taken out here; `declining`
  // removes it, so `rejectedUsers` needs no place. Users a, b, c and d, with a as creator and
  // reader, b in and c gone, leave d.
  const others = [me, creator, ...chatContainIDs, ...removedRequests, ...leftUsers];
  return usersOf(group).filter((user) => !others.includes(user));
}

/**
 * Splits at underscores and hyphens too: "anna_lee" gives "anna", and "Anna-Maria" gives "Anna".
 */
const firstWord = (name: string) => name.trim().split(/[\s_-]/)[0] ?? "";

function Person({ userNumber, isMe }: { userNumber: string; isMe: boolean }) {
  const person = usePerson(userNumber);
  return (
    <li>
      <FirstCharComponent user={person} size={35} isFromGroup />
      <span className="one-line">
        {isMe ? translateText("ME") : person && firstWord(memberNameOf(person))}
      </span>
    </li>
  );
}

function Strip({ title, people }: { title: string; people: readonly string[] }) {
  const me = useGroup((state) => state.me);
  const groupId = useGroup(({ chatId }) => chatId);
  const { openSearch } = useGroupSession();
  // Comes after the hooks, which must run at each drawing. An empty list leaves no heading with a
  // 0.
  if (people.length === 0) return null;
  return (
    <section className={styles.strip}>
      <button type="button" onClick={() => openGroupDetails(groupId, openSearch)}>
        <h3 className="grow">
          {title}: {people.length}
        </h3>
        <Icon name="caret-right" size={14} />
      </button>
      <ul>
        {people.map((person) => (
          <Person key={person} userNumber={person} isMe={person === me} />
        ))}
      </ul>
    </section>
  );
}

function Step(props: { icon: IconName; title: string; text: string; onPress(): void }) {
  return (
    <button type="button" className={styles.step} onClick={props.onPress}>
      <Icon name={props.icon} size={22} />
      <span className="grow">
        <b>{props.title}</b>
        <small>{props.text}</small>
      </span>
      <Icon name="caret-right" size={14} />
    </button>
  );
}

function FirstSteps({ groupId }: { groupId: string }) {
  return (
    <div className={styles.steps}>
      <Step
        icon="addContact"
        title={translateText("ADD_MEMBERS")}
        text={translateText("ADD_MEMBERS_TEXT")}
        onPress={() => openMemberPicker(groupId)}
      />
      <Step
        icon="Link"
        title={translateText("INVITE_TO_GROUP")}
        text={translateText("INVITE_TO_GROUP_TEXT")}
        onPress={() => inBackground("Sharing a group's link", createShareUrlForGroup(groupId))}
      />
    </div>
  );
}

/** In place of a group's first message: who is here, and for an admin the first steps. */
export function EmptyGroupMessage() {
  const group = useGroup(({ chat }) => chat);
  const me = useGroup((state) => state.me);
  // Separate from `isMine`: a founder may have lost his rights, and an admin need not be the
  // founder.
  const isAdmin = useGroup(isGroupAdmin);
  const isKeyboardOpen = useKeyboardOpen();
  const founder = usePerson(group.creator);
  const isMine = group.creator === me;
  const isIn = group.chatContainIDs.includes(me);
  const isConnected = useIsSocketConnected();

  // Somebody who is only invited isn't told who has joined meanwhile.
  useEffect(() => {
    // The effect hangs on `group.chatId`, not on `group`: a new record after `refresh` could
    // otherwise start the next reading, without end. Each new connection reads again, and joining
    // puts a stop to it.
    if (isIn || !isConnected) return;
    inBackground("Reading a group again", groupActions.refresh(group.chatId));
  }, [isIn, isConnected, group.chatId]);

  // With the keyboard open, the avatar and the founder's line make room. A `created` that is 0 or
  // no number gives no age, as `NaN > 0` is false.
  return (
    <div className={styles.intro}>
      <section className={styles.card} data-testid="emptyGroup">
        {!isKeyboardOpen && <GroupAvatar group={group} size={90} />}
        <h2 dir="auto">{group.groupName}</h2>
        {isMine && !isKeyboardOpen && <p>{translateText("YOU_CREATED_GROUP")}</p>}
        {/* Somebody who is only invited reads that beside the answers. */}
        {!isMine && founder && isIn && (
          <p>{translateText("ADDED_YOU_TO_THIS_GROUP", memberNameOf(founder))}</p>
        )}
        {!isAdmin && <Strip title={translateText("GROUP_MEMBERS")} people={group.chatContainIDs} />}
        {isUnseen(group) && <p>{sizeText(group)}</p>}
        <Strip title={translateText("PENDING_INVITES")} people={pendingInvites(group, me)} />
        {isAdmin ? (
          <FirstSteps groupId={group.chatId} />
        ) : (
          Number(group.created) > 0 && (
            <small>{translateText("GROUP_AGE", timeDifference(Number(group.created)))}</small>
          )
        )}
      </section>
    </div>
  );
}

/** What stands at the foot of a group in which one can't write, and the offer to become an admin. */
import { type ReactNode, useEffect, useState } from "react";
import { onChatChange } from "@/core/chats/chatChanges";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { groupActions } from "@/groups/actions";
import { awaitsFirst } from "@/groups/standing";
import { memberNameOf } from "@/ui/chat/bubbles/people/names";
import { usePerson } from "@/ui/chat/bubbles/people/usePerson";
import footerStyles from "@/ui/chat/footer/footer.module.css";
import { EGroupTypes } from "@/wire/enums";
import { type Answer, AnswerButtons } from "../../AnswerButtons";
import { useGroup, useGroupSession } from "../context";
import type { GroupArea } from "../footerRules";
import { areaOf } from "../kind";
import type { GroupState } from "../state";
import styles from "./answers.module.css";

interface GroupAnswer extends Answer {
  give(groupId: string): Promise<void>;
  /** Leaves the chat, since there is nothing left to see in it. */
  leaves?: boolean;
}

function Answers({ answers }: { answers: readonly GroupAnswer[] }) {
  const session = useGroupSession();

  async function give(answer: GroupAnswer): Promise<void> {
    const { chatId } = session.get();
    await answer.give(chatId);
    session.set({ cameByLink: false });
    // The server takes its time, and the person may be in another chat by now.
    if (answer.leaves && globalState.currentChat === chatId) session.leave();
  }

  return (
    <div className={styles.answers}>
      <AnswerButtons answers={answers} give={give} />
    </div>
  );
}

const DECLINE: GroupAnswer = { text: "DECLINE", give: groupActions.decline, leaves: true };
const ACCEPT: GroupAnswer = { text: "ACCEPT", isMain: true, give: groupActions.accept };
const ASK: GroupAnswer = { text: "GROUP_ASK_TO_JOIN", isMain: true, give: groupActions.askToJoin };
const JOIN: GroupAnswer = { text: "GROUP_JOIN", isMain: true, give: groupActions.accept };
const WITHDRAW: GroupAnswer = {
  text: "GROUP_WITHDRAW_REQUEST",
  give: groupActions.withdrawRequest,
};

function Banner({ text, children }: { text: string; children?: ReactNode }) {
  return (
    <div role="status" className={footerStyles.banner} data-testid="groupFooter">
      <p>{text}</p>
      {children}
    </div>
  );
}

const firstAdmin = ({ chat }: GroupState) => chat.admin[0] ?? chat.creator;

const FIND_LINE = {
  [EGroupTypes.REQUEST_TO_JOIN_GROUP]: dbService.getGroupInviteMessage,
  [EGroupTypes.INVITE_USER_AS_ADMIN]: dbService.getAdminInviteMessage,
};

/**
 * Who has invited the member, as the line in the chat says. Where that line is gone, an admin
 * stands for him.
 */
function useInviter(type: keyof typeof FIND_LINE) {
  const groupId = useGroup(({ chatId }) => chatId);
  const me = useGroup((state) => state.me);
  const admin = useGroup(firstAdmin);
  const [inviter, setInviter] = useState(() => {
    // Mostly it is the chat's last, which is there for the first drawing.
    const last = dbService.getLastMessageForChatInPreferences(groupId);
    return last?.type === type && last.metaData.receiver === me ? last.user : "";
  });

  useEffect(() => {
    function find(): void {
      const finding = FIND_LINE[type](groupId).then((line) =>
        setInviter(line?.metaData.receiver === me ? line.user : admin),
      );
      inBackground("Finding who has invited", finding);
    }
    find();
    // The line reaches the chat after the group's record.
    return onChatChange(groupId, find, { parts: ["messages"] });
  }, [type, groupId, me, admin]);
  return usePerson(inviter);
}

function Invitation() {
  const inviter = useInviter(EGroupTypes.REQUEST_TO_JOIN_GROUP);
  return (
    <Banner
      text={
        inviter
          ? translateText("GROUP_INVITED_BY", memberNameOf(inviter))
          : translateText("GROUP_INVITED")
      }
    >
      <Answers answers={[DECLINE, ACCEPT]} />
    </Banner>
  );
}

const CLOSED: Record<Exclude<GroupArea, "composer" | "invitation">, [TextKey, ...GroupAnswer[]]> = {
  adminsOnly: ["ONLY_ADMINS_CAN_SEND_MESSAGE"],
  join: ["GROUP_JOIN_TEXT", JOIN],
  askToJoin: ["GROUP_ASK_TO_JOIN_TEXT", ASK],
  waiting: ["GROUP_REQUEST_WAITS", WITHDRAW],
  gone: ["GROUP_GONE_LEFT"],
};

export function GroupClosedFooter() {
  const area = useGroup(areaOf);
  if (area === "composer") return null;
  if (area === "invitation") return <Invitation />;
  const [text, ...answers] = CLOSED[area];
  return (
    <Banner text={translateText(text)}>
      {answers.length > 0 && <Answers answers={answers} />}
    </Banner>
  );
}

const ADMIN_ANSWERS: readonly GroupAnswer[] = [
  { text: "DECLINE", give: (groupId) => groupActions.answerAdminInvitation(groupId, false) },
  {
    text: "ACCEPT",
    isMain: true,
    give: (groupId) => groupActions.answerAdminInvitation(groupId, true),
  },
];

function AdminOffer() {
  const inviter = useInviter(EGroupTypes.INVITE_USER_AS_ADMIN);
  return (
    <div className={styles.offer} role="status" data-testid="groupFooter_adminInvitation">
      <p>{translateText("INVITED_ADMIN_MESSAGE", inviter ? memberNameOf(inviter) : "")}</p>
      <Answers answers={ADMIN_ANSWERS} />
    </div>
  );
}

/** Above the field, while nobody else is in the group. */
export function AloneNote() {
  const isShown = useGroup(
    (state) =>
      areaOf(state) === "composer" && awaitsFirst(state.chat, state.me) && !state.selection,
  );
  return (
    <div role="status">
      {isShown && <p className={footerStyles.note}>{translateText("GROUP_ALONE")}</p>}
    </div>
  );
}

/** Above the field, while an admin's offer waits for this member. */
export function AdminInvitation() {
  const isOffered = useGroup(
    ({ chat, me, selection }) => !selection && chat.invitedAdmins.includes(me),
  );
  return isOffered && <AdminOffer />;
}

/*
 * Lets an admin answer those who asked to join a group, and deal with those who were rejected. The
 * selected tab decides which list of the group row is shown and which answers each person gets. An
 * answer carries its own `give`, so single rows and the footer for everybody share the same
 * actions, one with a list of one number and the other with the whole list. Nothing is taken off
 * the lists here: they shorten when the row changes.
 */
import { useState } from "react";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { hasSavedName, nameOf } from "@/ui/chat/bubbles/people/names";
import { usePerson } from "@/ui/chat/bubbles/people/usePerson";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { classNames } from "@/ui/kit/classNames";
import { type FilterTab, MessageListFilters } from "@/ui/kit/fields/MessageListFilters";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { formatNumber } from "@/wire/numbers";
import { type Answer, AnswerButtons } from "../AnswerButtons";
import { useGroupRow } from "../useGroupRow";
import styles from "./requests.module.css";

/** With more than these, all can be answered at once. */
const FEW_REQUESTS = 3;

type Tab = "joinRequests" | "rejectedRequests";

/**
 * Takes a list even for one person, so that the same answer serves a row and the footer.
 */
interface AdminAnswer extends Answer {
  give(groupId: string, users: string[]): Promise<unknown>;
}

/**
 * `refuse` and `grant` are stored without their object, so they must not depend on `this`.
 */
const REJECT: AdminAnswer = { text: "REJECT", give: groupActions.refuse };
const ACCEPT: AdminAnswer = { text: "ACCEPT", isMain: true, give: groupActions.grant };
const FORGIVE: AdminAnswer = {
  text: "REMOVE",
  // `forgive` takes one user at a time. The calls start together, and the first failure rejects
  // the whole while the others still run on.
  give: (groupId, users) => Promise.all(users.map((user) => groupActions.forgive(groupId, user))),
};
/** To everybody who waits. */
const TO_ALL: readonly AdminAnswer[] = [
  { ...REJECT, text: "REJECT_ALL" },
  { ...ACCEPT, text: "ACCEPT_ALL" },
];

interface RequestProps {
  groupId: string;
  userNumber: string;
  answers: readonly AdminAnswer[];
}

function Request({ groupId, userNumber, answers }: RequestProps) {
  // The name stays blank while `person` is missing; the number comes from the props and is shown
  // regardless.
  const person = usePerson(userNumber);
  return (
    <li className={styles.request} data-testid={`joinRequest_${userNumber}`}>
      <FirstCharComponent user={person} size={44} />
      <span className={`grow ${styles.person}`}>
        <b
          className={classNames("one-line", person && !hasSavedName(person) && styles.unsaved)}
          dir="auto"
        >
          {person && nameOf(person)}
        </b>
        <small className="quon">{formatNumber(userNumber)}</small>
      </span>
      <span className={styles.answers}>
        <AnswerButtons answers={answers} give={({ give }) => give(groupId, [userNumber])} />
      </span>
    </li>
  );
}

/**
 * A function, so that the labels are translated at each render and not once when the module loads.
 */
const tabs = (): FilterTab<Tab>[] => [
  {
    key: "joinRequests",
    label: translateText("JOIN_REQUEST"),
    unfilledIcon: "requestsUnFilled",
    filledIcon: "requestsFilled",
  },
  {
    key: "rejectedRequests",
    label: translateText("REJECTED_REQUEST"),
    unfilledIcon: "blockUnFilled",
    filledIcon: "blockFilled",
  },
];

export function GroupPendingRequests({ params: { groupId } }: ScreenProps<"groupPendingRequests">) {
  const group = useGroupRow(groupId);
  const [tab, setTab] = useState<Tab>("joinRequests");
  const isWaiting = tab === "joinRequests";
  // A null row counts as an empty list. With 3 people waiting there is no footer; with 4 it
  // appears, and it answers the list as last rendered.
  const users = (isWaiting ? group?.pendingRequests : group?.rejectedRequests) ?? [];

  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("PENDING_REQUESTS")}
        onBack={() => navigationEmit({ type: "goback" })}
      />
      <MessageListFilters tabs={tabs()} selected={tab} onTabSelect={setTab} from="forwardMedia" />
      {users.length === 0 ? (
        <EmptyState
          icon="requestsFilledForEmpty"
          text={translateText(isWaiting ? "NO_JOIN_REQUESTS" : "NO_REJECTED_REQUESTS")}
        />
      ) : (
        <ScrollArea>
          <ul>
            {users.map((userNumber) => (
              <Request
                key={userNumber}
                groupId={groupId}
                userNumber={userNumber}
                answers={isWaiting ? [REJECT, ACCEPT] : [FORGIVE]}
              />
            ))}
          </ul>
        </ScrollArea>
      )}
      {isWaiting && users.length > FEW_REQUESTS && (
        <footer className={styles.all}>
          <AnswerButtons answers={TO_ALL} give={({ give }) => give(groupId, users)} />
        </footer>
      )}
    </Screen>
  );
}

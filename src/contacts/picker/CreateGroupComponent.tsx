import { type TextKey, translateText } from "@/core/texts";
import { formatNumber } from "@/wire/numbers";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { ContactChoice, nameOfChoice } from "./ContactChoice";
import { type Refusal, refusalToJoin } from "./invitable";

const REASONS: Record<Refusal, TextKey> = {
  blockedByMe: "YOU_HAVE_BLOCKED_COMPLETE",
  blocked: "NOT_ACCEPTING_REQUEST",
  refuses: "REFUSES_INVITATIONS",
  contactsOnly: "INVITED_BY_CONTACTS_ONLY",
  member: "ALREADY_IN_GROUP",
};

interface RowProps {
  user: FriendProfile;
  isChosen: boolean;
  /** Whose members can't be chosen again. */
  group?: ChatDetails | undefined;
  onToggle(user: FriendProfile): void;
}

/** Somebody who may be asked into a group, or the reason why not. */
export function CreateGroupComponent({ user, isChosen, group, onToggle }: RowProps) {
  const refusal = refusalToJoin(user, group);
  // Despite its name, `hideQuon` is true while the number may be shown.
  const number = user.hideQuon ? formatNumber(user.userNumber) : "";
  return (
    <ContactChoice
      user={user}
      isSelected={isChosen}
      subtitle={refusal ? translateText(REASONS[refusal], nameOfChoice(user)) : number}
      disabled={refusal !== null}
      onClick={() => onToggle(user)}
      data-testid={`createGroup_${user.userNumber}`}
    />
  );
}

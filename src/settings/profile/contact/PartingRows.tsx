/*
 * Builds the destructive rows of a profile from one table, in which each entry carries a flag
 * taken from `offers`. Entries whose flag is false are dropped, and the rest are drawn in table
 * order. Terminating, deleting, erasing and blocking run through a helper that goes to the top of
 * the navigation once the act reports true; reporting and clearing bypass it.
 */
import { reportAndBlockContact } from "@/contacts/report/reportActions";
import { navigationEmit } from "@/core/navigation";
import { type TextKey, translateText } from "@/core/texts";
import { clearConversationClutterMessages } from "@/messaging/chats/callHistory";
import { askToEraseChats } from "@/ui/home/actions/erase";
import { changeBlock, terminate } from "@/ui/home/actions/people";
import { attempt } from "@/ui/kit/attempt";
import type { IconName } from "@/ui/kit/icons/Icon";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";

import type { ProfileOffers } from "./offers";
import type { ProfileProps } from "./useContact";

/** Runs `act`, and once that is done leaves the profile and the chat under it. */
function thenHome(what: string, act: () => Promise<boolean>): void {
  void attempt(what, async () => {
    // Only a true result leaves the page. False keeps the profile open, and so does a rejection,
    // which skips the navigation.
    if (await act()) navigationEmit({ type: "poptotop" });
  });
}

interface PartingRow {
  text: TextKey;
  iconName: IconName;
  isOffered: boolean;
  onClick(): void;
}

/** The rows that end something between the two people, or undo that. */
export function PartingRows({ person, chatId, offers }: ProfileProps & { offers: ProfileOffers }) {
  const rows: PartingRow[] = [
    {
      text: "TERMINATE",
      iconName: "Terminate",
      isOffered: offers.parting,
      onClick: () => thenHome("Terminating a contact", () => terminate(person)),
    },
    {
      text: "DELETE_CONTACT",
      iconName: "Delete",
      isOffered: offers.deletion,
      // The second argument is all that sets this apart from the terminating row.
      onClick: () => thenHome("Deleting a contact", () => terminate(person, true)),
    },
    {
      text: "ERASE_MESSAGES",
      iconName: "Erase",
      isOffered: offers.erasing,
      onClick: () => thenHome("Erasing a chat", () => askToEraseChats([chatId])),
    },
    {
      text: person.isBlockedByMe ? "UNBLOCK" : "BLOCK",
      iconName: "Block-01",
      isOffered: offers.parting,
      // One handler serves both directions; only the label follows `isBlockedByMe`.
      onClick: () => thenHome("Changing a block", () => changeBlock(person)),
    },
    {
      text: "REPORT_AND_BLOCK",
      iconName: "Report",
      isOffered: offers.parting,
      onClick: () => reportAndBlockContact(person.userNumber),
    },
    {
      text: "CLEAR_NOTIFICATION_MESSAGES",
      iconName: "Purge",
      isOffered: offers.clearing,
      // This does not go through `thenHome`, so the reader stays on the profile afterwards.
      onClick: () =>
        void attempt("Clearing notices", () => clearConversationClutterMessages(chatId, false)),
    },
  ];
  // A person who is no contact and has no chat, opened from elsewhere, keeps three rows:
  // terminate, block and report. The text is the React key below, so no two offered rows may share
  // one.
  const offered = rows.filter(({ isOffered }) => isOffered);
  if (offered.length === 0) return null;
  return (
    <Block>
      {offered.map(({ text, iconName, onClick }) => (
        <SettingListItem
          key={text}
          destructive
          DontShowArrow
          iconName={iconName}
          text={translateText(text)}
          onClick={onClick}
        />
      ))}
    </Block>
  );
}

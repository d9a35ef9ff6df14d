/*
 * Draws one search result row for a chat, with its name and how often the text was found there.
 * The chat's id decides between group, own notes and partner, and this choice sets both the
 * heading and whom the chat is opened with. Chat details come from the cache where possible, and
 * the partner from `usePartner`.
 */
import { corvelService } from "@/core/corvel";
import { isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { getCachedConversationById } from "@/db/conversations/read";
import type { TextMatches } from "@/db/messages/search";
import { attempt } from "@/ui/kit/attempt";
import { ListRow } from "@/ui/kit/rows/ListRow";
import { toChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { openTapped } from "../homeDeeds";
import { isNoteToSelf, partnerOf } from "../partner";
import { ChatAvatar } from "../rows/ChatAvatar";
import { usePartner } from "../rows/useRowState";
import styles from "./list.module.css";

/**
 * With `hideQuon` unset, the name stands in brackets and the note about contacts is left out, even
 * for somebody who isn't one.
 */
function PartnerName({ friend }: { friend: FriendProfile }) {
  // Despite its name, `hideQuon` is true while the number may be shown.
  if (!friend.hideQuon) return <i>({friend.userName})</i>;
  return (
    <i>
      {friend.userName}
      {!friend.isInMyContacts && (
        <small className={styles.note}> ({translateText("NOT_IN_YOUR_CONTACTS")})</small>
      )}
    </i>
  );
}

/** A chat in which the searched text was found. It opens at the newest hit. */
export function SearchedComponent({ data, searchText }: { data: TextMatches; searchText: string }) {
  const { conversationId: chatId, count } = data;
  const friend = usePartner(chatId);
  // An id without a partner is taken for a group's.
  const isGroup = partnerOf(chatId) === undefined;
  // A chat that isn't cached gets minimal details made from its id, so avatar and heading still
  // have a record to read.
  const chat = getCachedConversationById(chatId) ?? toChatDetails({ chatId, isGroup });
  const isNotes = isNoteToSelf(chatId);

  function open(button: Element): Promise<void> {
    // For one's own notes the partner comes from `corvelService`, not from the row's `friend`.
    const partner = isNotes ? corvelService.get() : friend;
    return openTapped(button, (deeds) => deeds.openHit(chatId, searchText, partner));
  }

  function heading() {
    if (isGroup) return chat.groupName;
    if (isNotes) return translateText("NOTE_TO_SELF_DESCRIPTION");
    // Gives no heading while the partner is unknown or has a special number.
    return friend && !isSpecialNumber(friend.userNumber, true) && <PartnerName friend={friend} />;
  }

  const name = heading();
  // A count of 3 gives the plural text with 3 filled in. Without a name this text moves up to be
  // the title, and the subtitle stays empty.
  const found = count === 1 ? translateText("FOUND_ONCE") : translateText("FOUND_N_TIMES", count);
  return (
    <ListRow
      data-testid={`searchHits_${chatId}`}
      leading={<ChatAvatar chat={chat} friend={friend} size={45} />}
      title={name || found}
      subtitle={name && found}
      onClick={({ currentTarget }) => attempt("Opening a search hit", () => open(currentTarget))}
    />
  );
}

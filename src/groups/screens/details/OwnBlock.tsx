/*
 * Draws the rows for favourite, mute and chat theme, which need no admin rights. The first two
 * take their label and icon from the present state, and run through `attempt`.
 */
import { translateText } from "@/core/texts";
import { isMuteOn } from "@/messaging/chats/muted";
import { setFavorite } from "@/services/contacts/favorites";
import { toggleMute } from "@/ui/home/actions/mute";
import { attempt } from "@/ui/kit/attempt";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useByClock } from "@/ui/kit/useByClock";
import type { ChatDetails } from "@/wire/records/conversation";
import { openGroupLooks } from "../openers";

/** What everybody sets for himself on a group's page. */
export function OwnBlock({ group }: { group: ChatDetails }) {
  // `setFavorite` is told the state to reach, the opposite of the one drawn, whereas `toggleMute`
  // gets just the id.
  const { chatId, isFavorite } = group;
  // Handed over as a function, so the hook can ask again later whether the mute still holds,
  // without a change to the group.
  const muted = useByClock(() => isMuteOn(group));
  return (
    <Block>
      <SettingListItem
        iconName={isFavorite ? "favoriteFilled" : "favoriteUnFilled"}
        text={translateText(isFavorite ? "REMOVE_FROM_FAV" : "ADD_TO_FAV")}
        DontShowArrow
        onClick={() => attempt("Marking a favourite", () => setFavorite(chatId, !isFavorite))}
      />
      <SettingListItem
        iconName={muted ? "Bell-01" : "Bell-Off-01"}
        text={translateText(muted ? "UNMUTE" : "MUTE")}
        DontShowArrow
        onClick={() => attempt("Muting a group", () => toggleMute(chatId))}
      />
      <SettingListItem
        iconName="ChatTheme"
        text={translateText("CHAT_THEME")}
        onClick={() => openGroupLooks(group)}
      />
    </Block>
  );
}

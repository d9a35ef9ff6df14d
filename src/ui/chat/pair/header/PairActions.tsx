/*
 * Puts the actions into the header of a pair's chat: call buttons for an ordinary partner, a menu
 * for the note to self and for special numbers. The conditions exclude each other, so buttons and
 * menu never appear together, and an ordinary partner who can't be called gets neither.
 */
import { isSpecialNumber } from "@/core/helpers/people";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { canCallUser } from "@/services/chat/callCheck";
import type { MenuItem } from "@/ui/kit/layers/Menu";
import { CallButtons } from "../../header/CallButtons";
import { ChatMenu } from "../../header/ChatMenu";
import { usePair, usePairSession } from "../context";
import { hasBegun, type PairState } from "../state";

function isCallable({ isNoteToSelf, peer }: PairState): boolean {
  return !isNoteToSelf && !isSpecialNumber(peer.person.userNumber) && canCallUser(peer.person);
}

/** These chats can't be searched, nor their looks changed, from a profile. */
function hasMenu({ isNoteToSelf, peer }: PairState): boolean {
  return isNoteToSelf || isSpecialNumber(peer.person.userNumber);
}

export function PairActions() {
  const session = usePairSession();
  const person = usePair(({ peer }) => peer.person);
  const canCall = usePair(isCallable);
  const isMenuShown = usePair(hasMenu);
  // A special number's chat has the menu without this entry, and so has a note to self that hasn't
  // begun.
  const canChangeLooks = usePair((state) => state.isNoteToSelf && hasBegun(state));
  const looks: MenuItem = {
    label: translateText("CHAT_THEME"),
    icon: "ChatTheme",
    onPress() {
      // Read on the press rather than while drawing, so the page gets the partner as the session
      // holds him then.
      const { chatId, peer } = session.get();
      const params = { chatId, otherUser: peer.person };
      navigationEmit({ type: "navigate", routeName: Screens.SelectWallpaper, params });
    },
  };
  return (
    <>
      {canCall && <CallButtons person={person} />}
      {isMenuShown && <ChatMenu more={canChangeLooks ? [looks] : []} />}
    </>
  );
}

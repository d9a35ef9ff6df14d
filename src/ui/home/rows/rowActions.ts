/** The two menus behind a chat's row. */
import { currentUserNumber } from "@/core/account";
import { isSpecialNumber } from "@/core/helpers/people";
import { emitModalData } from "@/core/modals";
import { type TextKey, translateText } from "@/core/texts";
import { isMuteOn } from "@/messaging/chats/muted";
import { attempt } from "@/ui/kit/attempt";
import type { SwipeAction } from "@/ui/kit/rows/SwipeRow";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { type HomeDeeds, homeDeeds } from "../homeDeeds";
import { isNoteToSelf } from "../partner";

/**
 * An action before it is tied to a row: the text is still a key, and `run` expects the deeds to be
 * handed in. `offer` in `rowActions` turns it into what the swipe row takes.
 */
interface RowAction extends Omit<SwipeAction, "label" | "onPress"> {
  text: TextKey;
  run(deeds: HomeDeeds): Promise<unknown>;
}

function markActions({ chatId, chatPinTime, isFavorite }: ChatDetails): RowAction[] {
  return [
    {
      text: chatPinTime ? "UNPIN" : "PIN_CHAT",
      icon: chatPinTime ? "UnPin" : "Pin",
      color: "var(--action)",
      // Asks for the opposite of the state the menu was built from; any pin time counts as pinned.
      run: (deeds) => deeds.setPinned(chatId, !chatPinTime),
    },
    {
      text: isFavorite ? "UN_FAVORITE" : "FAVORITE_1",
      icon: isFavorite ? "favoriteFilledIcon" : "favoriteUnFilledIcon",
      run: (deeds) => deeds.setFavorite(chatId, !isFavorite),
    },
  ];
}

/**
 * The second entry follows the block: blocking is marked destructive, unblocking isn't.
 */
function personActions(friend: FriendProfile): RowAction[] {
  return [
    {
      text: "SWIPE_TERMINATE",
      icon: "Terminate",
      color: "var(--swipe-terminate)",
      destructive: true,
      run: (deeds) => deeds.terminate(friend),
    },
    {
      text: friend.isBlockedByMe ? "SWIPE_UNBLOCK" : "SWIPE_BLOCK",
      icon: "Block-01",
      color: "var(--swipe-block)",
      destructive: !friend.isBlockedByMe,
      run: (deeds) => deeds.changeBlock(friend),
    },
  ];
}

function chatActions(chat: ChatDetails, friend: FriendProfile | null): RowAction[] {
  const { chatId } = chat;
  const more: RowAction = {
    text: "MORE",
    icon: "more-horizontal",
    color: "var(--action)",
    // Needs no deeds, as it just opens the sheet; `async` is there to return the promise that
    // `run` promises.
    run: async () => emitModalData("groupOptionsModal", true, { groupId: chatId }),
  };
  const erase: RowAction = {
    text: "ERASE",
    icon: "Erase-01",
    color: "var(--action)",
    destructive: true,
    run: (deeds) => deeds.askToEraseChats([chatId]),
  };
  // The own notes can be erased but not muted, and there is nobody to block.
  if (isNoteToSelf(chatId)) return [erase];

  const muted = isMuteOn(chat);
  const mute: RowAction = {
    text: muted ? "SWIPE_UNMUTE" : "SWIPE_MUTE",
    icon: muted ? "Bell-01" : "Bell-Off-01",
    run: (deeds) => deeds.toggleMute(chatId),
  };
  // Someone who isn't among the group's members gets no mute, just the sheet with further options.
  if (chat.isGroup)
    return chat.chatContainIDs.includes(currentUserNumber()) ? [mute, more] : [more];
  // Without a loaded friend, or for a special number, terminating and blocking are left out, which
  // leaves mute and erase.
  const isPerson = friend && !isSpecialNumber(friend.userNumber, true);
  return [...(isPerson ? personActions(friend) : []), mute, erase];
}

/** `onDone` runs after each action, whatever came of it. */
export function rowActions(chat: ChatDetails, friend: FriendProfile | null, onDone?: () => void) {
  // Splits off the key and `run`, and passes icon, colour and the destructive mark through
  // unchanged.
  const offer = ({ text, run, ...look }: RowAction): SwipeAction => ({
    ...look,
    label: translateText(text),
    // `ask` supplies the deeds to `run`, and `attempt` wraps the whole call, including getting
    // hold of them. With no `onDone`, `then` receives undefined and does nothing.
    onPress: () => void attempt(`The row action ${text}`, () => homeDeeds.ask(run)).then(onDone),
  });
  return {
    leadingActions: markActions(chat).map(offer),
    actions: chatActions(chat, friend).map(offer),
  };
}

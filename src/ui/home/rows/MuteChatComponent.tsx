/*
 * Offers one mute switch in two looks: an option in a group's sheet, or an item in a settings
 * list. The state is read afresh at each render, so the component redraws itself on changes to the
 * chat and by the clock, which also catches a mute that runs out.
 */
import { useReducer } from "react";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { attempt } from "@/ui/kit/attempt";
import { GroupOptionItem } from "@/ui/kit/rows/GroupOptionItem";
import { SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useByClock } from "@/ui/kit/useByClock";
import { useChatChange } from "@/ui/kit/useChatChange";
import { enumeration, type ValueOf } from "@/wire/enumeration";
import { isMuted, toggleMute } from "../actions/mute";

export const EMuteComponentType = enumeration(
  "CHAT_DETAILS",
  "GROUP_DETAILS",
  "GROUP_DETAILS_MODAL",
);

interface MuteChatProps {
  componentType: ValueOf<typeof EMuteComponentType>;
  chatId: string;
  /** Right after the press, so that a sheet can make room. */
  closeSwiper?: () => void;
}

/** The mute control of details screens and sheets. */
export function MuteChatComponent({ componentType, chatId, closeSwiper }: MuteChatProps) {
  // The count has no meaning; raising it forces a render.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useChatChange(chatId, redraw);
  const muted = useByClock(() => isMuted(chatId));
  const text = translateText(muted ? "UNMUTE" : "MUTE");
  const iconName = muted ? "Bell-01" : "Bell-Off-01";

  // The sheet closes without waiting for the change to finish.
  function onClick(): void {
    void attempt("Changing a mute", () => toggleMute(chatId));
    closeSwiper?.();
  }

  if (componentType === EMuteComponentType.GROUP_DETAILS_MODAL) {
    return <GroupOptionItem buttonText={text} iconName={iconName} onClick={onClick} />;
  }
  // The settings item needs the chat in the cache and draws nothing without it. The sheet's option
  // above has no such condition.
  if (!dbService.getCachedConversationById(chatId)) return null;
  return <SettingListItem text={text} iconName={iconName} DontShowArrow onClick={onClick} />;
}

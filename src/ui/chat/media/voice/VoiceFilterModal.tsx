/*
 * Offers the voice filters in a sheet, where one tap both stores the choice for the chat and
 * answers whoever opened it, with no separate saving. The first filter of the list stands in a
 * group of its own, above the others.
 */
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { chooseVoiceFilter } from "@/messaging/chats/settings";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { GroupOptionItem, OptionGroup } from "@/ui/kit/rows/GroupOptionItem";
import styles from "./filters.module.css";
import { useChatFilter } from "./useChatFilter";

declare module "@/core/modals" {
  interface ModalProps {
    /** Answers with the filter's name, or with none when it is only closed. */
    VoiceFilterModal: { chatId: string; callBack(name?: string): void };
  }
}

export function VoiceFilterModal({ chatId, callBack }: PropsOfModal<"VoiceFilterModal">) {
  // When this is undefined, no row has the tick.
  const chosen = useChatFilter(chatId);
  const { voiceFilters } = globalState;

  // The answer doesn't wait for the storing, so the caller works with the name it is given.
  // Closing answers with an empty string instead, which the caller can tell from a choice.
  function choose(name: string): void {
    inBackground("Storing a voice filter", chooseVoiceFilter(name, chatId));
    callBack(name);
  }

  return (
    <div className={styles.sheet}>
      <h2 className={styles.title}>{translateText("VOICE_ALTERING_FILTER")}</h2>
      {[voiceFilters.slice(0, 1), voiceFilters.slice(1)].map((filters) => (
        <OptionGroup key={filters[0]?.id} className={styles.group}>
          {filters.map(({ name, displayName }) => (
            <GroupOptionItem
              key={name}
              buttonText={displayName}
              {...(name === chosen && { iconName: "Tick" })}
              aria-pressed={name === chosen}
              onClick={() => choose(name)}
            />
          ))}
        </OptionGroup>
      ))}
      <AppButton variant="soft" onClick={() => callBack("")}>
        {translateText("CLOSE")}
      </AppButton>
    </div>
  );
}

/*
 * Lets a person pick one of the voice filters for a chat and stores it on saving. A tap on a row
 * changes only the local choice; the save button is enabled once that differs from the stored one.
 */
import { useState } from "react";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { NO_VOICE_FILTER } from "@/device/voices/names";
import { chooseVoiceFilter } from "@/messaging/chats/settings";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useChatFilter } from "./useChatFilter";

/**
 * Merges into the navigation module's interface, so that this route's parameters are typed.
 */
declare module "@/core/navigation" {
  interface RouteParams {
    VoiceFilter: { chatId: string };
  }
}

/** The voice in which this account's notes to one chat are recorded. */
export function VoiceFilter({ params: { chatId } }: ScreenProps<"VoiceFilter">) {
  const leave = useLeave();
  // With nothing stored, the saved voice counts as `NO_VOICE_FILTER`.
  const saved = useChatFilter(chatId) ?? NO_VOICE_FILTER;
  // Before the first tap the state is undefined, and the default then follows `saved`, even if
  // that changes while the screen is open.
  const [selected = saved, select] = useState<string>();

  function save(): void {
    // The screen closes without waiting for the write.
    inBackground("Storing a voice filter", chooseVoiceFilter(selected, chatId));
    leave?.();
  }

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("FILTERS")} onBack={leave}>
        <TextButton disabled={selected === saved} onClick={save}>
          {translateText("SAVE")}
        </TextButton>
      </SettingHeaderComponent>
      <ScrollArea>
        <Block>
          {globalState.voiceFilters.map(({ name, displayName }) => (
            <SettingListItem
              key={name}
              text={displayName}
              showAdded={name === selected}
              DontShowArrow
              onClick={() => select(name)}
            />
          ))}
        </Block>
      </ScrollArea>
    </Screen>
  );
}

/*
 * Offers a list of sounds and hands the marked one to a callback. A tap marks a sound without
 * storing it; the save button calls back with the mark, and going back calls back with nothing.
 * The page at the end wraps the same picker, gives it the phone's sounds and applies what comes
 * back.
 */
import { useState } from "react";
import { inBackground } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import {
  chosenToneId,
  getAndroidSystemSounds,
  type NotificationSoundEntry,
} from "@/services/device/tones";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { showInList } from "@/ui/kit/frame/showInList";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { applyTone } from "./tone";

interface PickerProps {
  soundsList: readonly NotificationSoundEntry[];
  /** Without a sound when the person cancels. */
  callBack?(sound?: NotificationSoundEntry): void;
}

declare module "@/core/modals" {
  interface ModalProps {
    NotificationSoundsModal: PickerProps;
  }
}

/** Plays each sound as it is tapped. */
export function NotificationSoundsModal({ soundsList, callBack }: PickerProps) {
  const [first, ...others] = soundsList;
  // If the stored ID isn't in the list, the first sound stands in; in an empty list there is none
  // either. The search runs once, so the row scrolled into view doesn't follow the taps.
  const [present = first] = useState(() =>
    soundsList.find(({ soundID }) => soundID === chosenToneId()),
  );
  // Starts at the present sound, so saving without a tap hands that one back.
  const [selection, select] = useState(present);

  const rowOf = (sound: NotificationSoundEntry) => (
    <SettingListItem
      key={sound.soundID}
      ref={sound === present ? showInList : undefined}
      text={sound.title}
      aria-pressed={sound.title === selection?.title}
      showAdded={sound.title === selection?.title}
      DontShowArrow
      onClick={() => {
        // The mark doesn't wait for the sample to play.
        select(sound);
        void device.sound.playSample(sound.url);
      }}
    />
  );

  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("NOTIFICATION_SOUND")}
        onBack={() => callBack?.()}
        showText
      >
        <TextButton onClick={() => callBack?.(selection)}>{translateText("SAVE")}</TextButton>
      </SettingHeaderComponent>
      <ScrollArea>
        {first && <Block>{rowOf(first)}</Block>}
        {others.length > 0 && <Block>{others.map(rowOf)}</Block>}
      </ScrollArea>
    </Screen>
  );
}

/** The same picker as a screen of its own. */
export function NotificationSettingPage() {
  // The page is left at once and the tone is applied behind it. After a cancel the tone is
  // undefined, and applyTone changes nothing.
  function take(tone?: NotificationSoundEntry): void {
    navigationEmit({ type: "goback" });
    inBackground("Changing the tone", applyTone(tone));
  }
  return <NotificationSoundsModal soundsList={getAndroidSystemSounds()} callBack={take} />;
}

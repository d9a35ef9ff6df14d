/*
 * Lets the user hear ringtones and store one for incoming calls. A tap only changes the local
 * choice and plays it; nothing is kept until "Save", which stops the sound, sends the choice to
 * the server, then writes it to the account's prefs and leaves the screen.
 */
import { useEffect, useRef, useState } from "react";
import { failWhileConcealing } from "@/api/requests/userForms";
import { alertFailure } from "@/api/tellFailure";
import { ringtoneUrl } from "@/calls/ringtones";
import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { RINGTONES } from "@/core/helpers/ringtones";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { device, type Playback } from "@/device";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { showInList } from "@/ui/kit/frame/showInList";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useLeave } from "@/ui/shell/navigation/place";

type Ringtone = (typeof RINGTONES)[number];

const [DEFAULT, ...OTHERS] = RINGTONES;

/** One ringtone at a time, and none once the screen has gone. */
function usePreview() {
  const playing = useRef<Playback>(undefined);
  const stop = () => playing.current?.stop();
  // Reads the ref at unmount, so it stops whichever ringtone was started last.
  useEffect(() => () => playing.current?.stop(), []);
  function play(ringtone: Ringtone): void {
    stop();
    playing.current = device.sound.start(ringtoneUrl(ringtone), 1);
  }
  return { play, stop };
}

/** Each account of the phone has its own ringtone; that of the signed-in one rings. */
async function store(file: string): Promise<void> {
  // Comes first, so that if it throws, neither the server nor the prefs have been changed, and
  // save shows the alert.
  failWhileConcealing();
  // Read before the request, so that the file goes to this account even if another one is current
  // by the time the reply comes.
  const account = currentUserNumber();
  // If this fails, the prefs keep the old ringtone.
  await corvelService.set({ callNotificationSound: file });
  prefs.ownCallSound.of(account).set(file);
}

export function IncomingCallRingtone() {
  const leave = useLeave();
  const { play, stop } = usePreview();
  // Worked out once, when the screen opens. It stays put while the user taps, so the row scrolled
  // to remains the one that was in use.
  const [present] = useState<string>(() => {
    const chosen = prefs.ownCallSound.of(currentUserNumber()).get();
    // The default stands in while concealing, and when nothing has been stored.
    return (!isConcealing() && chosen) || DEFAULT.file;
  });
  const [file, setFile] = useState(present);

  async function save(): Promise<void> {
    stop();
    try {
      await store(file);
      // Reached only after storing has worked; after a failure the screen stays, with the choice
      // intact.
      leave?.();
    } catch (error) {
      alertFailure("Storing the ringtone", error, translateText("SOMETHING_WENT_WRONG"));
    }
  }

  const rowOf = (ringtone: Ringtone) => (
    <SettingListItem
      key={ringtone.id}
      ref={ringtone.file === present ? showInList : undefined}
      text={ringtone === DEFAULT ? translateText("DEFAULT_TONE") : ringtone.name}
      aria-pressed={ringtone.file === file}
      showAdded={ringtone.file === file}
      DontShowArrow
      onClick={() => {
        setFile(ringtone.file);
        play(ringtone);
      }}
    />
  );

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("INCOMING_RINGTONE")} onBack={leave} showText>
        <TextButton onClick={save}>{translateText("SAVE")}</TextButton>
      </SettingHeaderComponent>
      <ScrollArea>
        <Block>{rowOf(DEFAULT)}</Block>
        <Block>{OTHERS.map(rowOf)}</Block>
      </ScrollArea>
    </Screen>
  );
}

/*
 * Lets people change their own name and picture, and leads to their card, the QR camera, inviting
 * friends and deleting the account. The name is a draft until it is saved, while pictures are
 * handled by a separate modal that reports back through callbacks. Going back passes through
 * `useUnsaved`, which is told whether the draft differs from the stored name. The modal is closed
 * again when the screen goes away.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { MAX_NAME_LENGTH } from "@/account/register/nameRules";
import { alertFailure } from "@/api/tellFailure";
import { openQrCamera } from "@/contacts/add/ways";
import { alertService, showMessage } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { useOwnRecord } from "@/core/corvel";
import { trim } from "@/core/helpers/text";
import { emitModalData } from "@/core/modals";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { addScreenLogToServer } from "@/services/server/activity";
import { showAddFriendOptions } from "@/ui/home/actions/entries";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { TextField } from "@/ui/kit/fields/TextField";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { YarvoNumberFormator } from "@/ui/kit/marks/YarvoNumberFormator";
import { showAlertIfOffline } from "@/ui/kit/offline";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { useUnsaved } from "@/ui/shell/navigation/useUnsaved";
import styles from "./profile.module.css";
import { nameProblem, saveName } from "./saveName";

declare module "@/core/navigation" {
  interface RouteParams {
    /** `showAvatarModal` opens the choice of pictures with the screen. */
    editProfile: { showAvatarModal?: boolean } | undefined;
  }
}

const PICTURE_SIZE = 96;

const closePictures = () => emitModalData("ProfileOptionModal", false);

/**
 * The follow-up runs before the modal closes, and only after a successful choice. Simply closing
 * the pictures leaves the person on this screen.
 */
function choosePicture(onChosen?: () => void): void {
  const successCallback = () => {
    onChosen?.();
    closePictures();
  };
  emitModalData("ProfileOptionModal", true, { callback: closePictures, successCallback });
}

function OwnPicture() {
  const record = useOwnRecord();
  // The own record carries its name as `userName`, so it is copied to the alias for the avatar.
  const user = { ...record, userAlias: record.userName };
  // Either a local thumbnail or a server picture is enough for the full view. With neither, a
  // press has nothing to open and says so instead.
  if (user.thumbLocalUrl || user.imageUrl) {
    return <FirstCharComponent user={user} size={PICTURE_SIZE} showFullImage />;
  }
  return (
    <button
      type="button"
      aria-label={translateText("VIEW_PICTURE")}
      onClick={() => showMessage(translateText("NO_PROFILE_PHOTO"), "neutral")}
    >
      <FirstCharComponent user={user} size={PICTURE_SIZE} />
    </button>
  );
}

const open = (routeName: "TerminateAccount" | "QrCode") =>
  navigationEmit({ type: "navigate", routeName });

export function EditProfile({ params }: ScreenProps<"editProfile">) {
  const { userName, userNumber } = useOwnRecord();
  // Undefined until the person types.
  const [typed, setTyped] = useState<string>();
  const [isBusy, setBusy] = useState(false);
  const leave = useLeave();
  // An emptied field stays empty, because ?? falls back only on undefined or null. With || the old
  // name would jump back in as soon as the last letter was deleted.
  const name = typed ?? userName ?? "";

  // An effect event sees the current `params` and `leave` without being a dependency, so the
  // effect below runs on mount and not again when they change.
  const onOpened = useEffectEvent(() => {
    // No screen log is sent while the app is concealing.
    if (!isConcealing()) void addScreenLogToServer("EDIT_PROFILE_SCREEN");
    // Whoever came only for the picture is taken straight back after choosing one.
    if (params?.showAvatarModal) choosePicture(leave);
  });
  useEffect(() => {
    onOpened();
    // Whoever goes back just as the pictures open mustn't find them over the page before.
    return closePictures;
  }, []);

  // Checks the name before the connection, so a name that can't be used is reported even offline.
  // Both checks come before the busy state, so returning early leaves no spinner behind.
  async function save(): Promise<void> {
    const problem = nameProblem(name);
    if (problem) return alertService.show(problem);
    if (await showAlertIfOffline()) return;
    setBusy(true);
    try {
      await saveName(name);
      // Reached only if the name was saved. After a failure the screen stays open with the draft
      // still in the field.
      leave?.();
    } catch (error) {
      alertFailure("Saving the name", error);
    } finally {
      // Needed after a failure too, or the field would stay read-only and the button hidden.
      setBusy(false);
    }
  }

  // Typing "Ana " over a stored "Ana" counts as unchanged, since the draft is trimmed first. A
  // save that is running counts as unchanged too. The picture button also leaves through `goBack`,
  // so a name typed before choosing a picture isn't dropped unnoticed.
  const goBack = useUnsaved({
    isChanged: typed !== undefined && trim(typed) !== userName && !isBusy,
    save: () => void save(),
    leave,
  });

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("EDIT_PROFILE")} onBack={goBack}>
        {isBusy && <ActivityIndicator size={20} className={styles.waiting} />}
        {typed !== undefined && !isBusy && (
          <TextButton disabled={!name} onClick={() => void save()}>
            {translateText("SET")}
          </TextButton>
        )}
      </SettingHeaderComponent>
      <ScrollArea className={styles.page}>
        <div className={styles.top}>
          <OwnPicture />
          <TextButton onClick={() => choosePicture(goBack)}>
            {translateText("CHANGE_PICTURE")}
          </TextButton>
          <p className={styles.number}>
            {translateText("YOUR_QUON")}: <YarvoNumberFormator number={userNumber} />
          </p>
        </div>
        <Block title={translateText("SCREEN_NAME")}>
          <TextField
            label={translateText("SCREEN_NAME")}
            placeholder={translateText("ENTER_YOUR_NAME")}
            value={name}
            maxLength={MAX_NAME_LENGTH}
            readOnly={isBusy}
            autoCapitalize="sentences"
            autoCorrect="off"
            spellCheck={false}
            onChangeText={setTyped}
            onSubmitEditing={() => typed !== undefined && void save()}
          />
        </Block>
        <Block>
          <SettingListItem
            iconName="QRcode"
            text={translateText("MY_QUON_CARD")}
            onClick={() => open("QrCode")}
          />
          <SettingListItem
            iconName="Scan-01"
            text={translateText("SCAN_QR_CODE")}
            onClick={openQrCamera}
          />
          <SettingListItem
            iconName="addContact"
            text={translateText("INVITE_FRIENDS")}
            onClick={showAddFriendOptions}
          />
        </Block>
        <Block>
          <SettingListItem
            destructive
            iconName="Delete-01"
            text={translateText("DELETE_ACCOUNT")}
            onClick={() => open("TerminateAccount")}
          />
        </Block>
      </ScrollArea>
    </Screen>
  );
}

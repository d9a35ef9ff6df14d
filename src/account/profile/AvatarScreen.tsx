/*
 * Lets a new account choose a ready-made avatar and then opens the messages. A tap on an avatar
 * only records it in usePictureChoice; NEXT saves it, and openChats, handed to the hook as
 * onSaved, follows. Removing the picture goes through the same run, so that ends in openChats too.
 */
import { tolerate } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { getChatsForActiveTab } from "@/messaging/chats/tabs";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen } from "@/ui/kit/frame/Screen";
import { RegisterSteps } from "../register/RegisterSteps";
import { Avatars } from "./Avatars";
import { PicturePreview } from "./PicturePreview";
import styles from "./profile.module.css";
import { removeProfilePicture } from "./profilePicture";
import { usePictureChoice } from "./usePictureChoice";

/** Hands the chat list its first chats. Without them it reads them itself. */
async function openChats(): Promise<void> {
  // Awaited before the move, so the page changes only once the read has ended.
  const chats = await tolerate("Reading the first chats", getChatsForActiveTab());
  const params = { isFromLogin: true, chats };
  navigationEmit({ type: "reset", routeName: Screens.messages, params });
}

/** The last step of sign-up. Going on without a choice skips it. */
export function AvatarScreen() {
  const { choice, isBusy, chooseAvatar, run, save } = usePictureChoice(openChats);
  // While isBusy holds, neither the avatars nor the remove button can be used, so the choice can't
  // change under a running save.
  return (
    <Screen className={styles.screen}>
      <RegisterSteps activeStep={2} />
      <div className={styles.sources}>
        <PicturePreview
          pending={choice?.preview}
          disabled={isBusy}
          onRemove={() => void run(removeProfilePicture)}
        />
      </div>
      <h1 className={styles.title}>{translateText("SELECT_YOUR_AVATAR")}</h1>
      <Avatars selectedId={choice?.avatarId} disabled={isBusy} onSelect={chooseAvatar} />
      <AppButton
        showLoader={isBusy}
        className={styles.next}
        onClick={() => void (choice ? save(choice) : openChats())}
      >
        {translateText("NEXT")}
      </AppButton>
    </Screen>
  );
}

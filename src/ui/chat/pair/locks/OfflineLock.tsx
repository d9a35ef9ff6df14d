/*
 * Shows the page on which the offline lock of one chat is switched on or off. The stored lock is
 * followed while the page is open, the user's choice is kept beside it, and what is drawn follows
 * from both. Nothing is saved here: the button hands the choice to `callback`, and going back
 * calls it without a value.
 */
import { useEffect, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { onChatChange } from "@/core/chats/chatChanges";
import { inBackground } from "@/core/debugLog";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import type { OfflineLock as StoredLock } from "@/db/conversations/settings";
import { createChatID } from "@/messaging/friends/lookup";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { Block, SettingSwitch } from "@/ui/kit/rows/SettingListItem";
import type { FriendProfile } from "@/wire/records/friend";
import { savedNameOrAlias } from "../../session/peer";
import styles from "./OfflineLock.module.css";

/**
 * Adds this page's props to the shared map of modals, from which `PropsOfModal` takes the type
 * used below.
 */
declare module "@/core/modals" {
  interface ModalProps {
    /** Without a value nothing changes. */
    OfflineLock: { otherUser: FriendProfile; callback(isLocked?: boolean): void };
  }
}

const PARAGRAPHS = [
  "OFFLINE_LOCK_ONE",
  "OFFLINE_LOCK_TWO",
  "OFFLINE_LOCK_THREE",
  "OFFLINE_LOCK_FOUR",
  "OFFLINE_LOCK_FIVE",
  "OFFLINE_LOCK_SIX",
] as const;

/** Kept current: the partner may set the lock while the page is open, and then the lock is his. */
function useStoredLock(chatId: string): StoredLock | null {
  // Stays `null` until the first read arrives. Saving is disabled meanwhile, since it isn't known
  // yet whose lock it is.
  const [lock, setLock] = useState<StoredLock | null>(null);
  useEffect(() => {
    const read = () =>
      inBackground("Reading the offline lock", dbService.getChatOfflineData(chatId).then(setLock));
    // The subscription reports changes, so the first value has to be read by hand. The same `read`
    // serves both.
    read();
    return onChatChange(chatId, read, { parts: ["details"] });
  }, [chatId]);
  return lock;
}

export function OfflineLock({ otherUser, callback }: PropsOfModal<"OfflineLock">) {
  const stored = useStoredLock(createChatID(otherUser.userNumber));
  // Undefined until the switch is touched, and until then the page follows the stored lock.
  const [chosen, setChosen] = useState<boolean>();
  const isLocked = stored?.offlineLocked ?? false;
  // A lock set by anybody but the signed-in account counts as the partner's. The switch then
  // disappears and saving is off, even if a choice had been made before the partner's lock came
  // in.
  const isPartners = isLocked && stored?.offlineLockedBy !== currentUserNumber();
  // A choice goes before the stored value. With a stored lock of the user's own, an untouched
  // switch gives `true`, which equals `isLocked` and keeps saving off. Switching it off gives
  // `false` and allows saving; switching it on again ends that.
  const isOn = chosen ?? isLocked;

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("OFFLINE_LOCK")} onBack={() => callback()}>
        <TextButton
          disabled={!stored || isPartners || isOn === isLocked}
          onClick={() => callback(isOn)}
        >
          {translateText("SAVE")}
        </TextButton>
      </SettingHeaderComponent>
      <ScrollArea>
        <div className={styles.picture}>
          <Engraving icon="OfflineLock" size={115} />
          {isLocked && (
            <p>
              {isPartners
                ? translateText("HAS_ENABLED_OFFLINE_LOCK", savedNameOrAlias(otherUser))
                : translateText("YOU_HAVE_ENABLED_OFFLINE_LOCK")}
            </p>
          )}
        </div>
        {!isPartners && (
          <Block>
            <SettingSwitch
              controlled
              text={translateText("OFFLINE_LOCK")}
              iconName="OfflineLock"
              defaultValue={isOn}
              callback={setChosen}
            />
          </Block>
        )}
        <div className={styles.explanation}>
          {PARAGRAPHS.map((key) => (
            <p key={key}>{translateText(key)}</p>
          ))}
        </div>
      </ScrollArea>
    </Screen>
  );
}

/*
 * Draws the rows of a contact's page that belong to the chat: its lock, theme, media, voice
 * filter, muting and the like. It decides little itself: `offers` says which rows fit this person,
 * and a few also depend on a feature or on support being available. Most rows just open another
 * screen or modal with the chat id or the person.
 */
import { openOfflineLock } from "@/contacts/openOfflineLock";
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { EAllModals, emitModalData } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { EMuteComponentType, MuteChatComponent } from "@/ui/home/rows/MuteChatComponent";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { canContactSupport, contactSupport } from "../../tab/actions";

import type { ProfileOffers } from "./offers";
import type { ProfileProps } from "./useContact";

interface ChatRowsProps extends ProfileProps {
  /**
   * Worked out once by the page and shared with its other groups of rows, so a rule about who gets
   * which row belongs there and not here.
   */
  offers: ProfileOffers;
  /**
   * Here it only greys out the photos and videos, whose row stays visible. The other rows feel a
   * closed chat only through `offers`, which was worked out with it.
   */
  isClosed: boolean;
}

/** What is set for the chat, and what it holds. */
export function ChatRows({ person, chatId, chat, offers, isClosed }: ChatRowsProps) {
  // The chat stores the filter's `name`, while the row shows its `displayName`. Without a chat, or
  // with a name that isn't in the list, nothing is found and the row appears without a value.
  const filter = globalState.voiceFilters.find(({ name }) => name === chat?.voiceFilter);

  function share(): void {
    emitModalData(EAllModals.ShareContactModal, true, {
      shareThisContact: true,
      contactInfo: person,
      // The modal is opened by an event and not rendered here, so it gets the means to close
      // itself along with the contact.
      callback: () => emitModalData(EAllModals.ShareContactModal, false),
    });
  }
  // The media row depends on no offer, so the block is never empty. The voice filter and the
  // screenshot row need both the offer and the feature, and the support row also needs
  // `canContactSupport`. The screenshot row passes no chat id, unlike the theme, media and voice
  // filter rows.
  return (
    <Block>
      {offers.offlineLock && (
        <SettingListItem
          iconName="offlineLockG"
          text={translateText("OFFLINE_LOCK")}
          showAdded={chat?.offlineLocked}
          onClick={() => openOfflineLock(person)}
        />
      )}
      {offers.theme && (
        <SettingListItem
          iconName="ChatTheme"
          text={translateText("CHAT_THEME")}
          onClick={() =>
            navigationEmit({
              type: "navigate",
              routeName: Screens.SelectWallpaper,
              params: { chatId, otherUser: person },
            })
          }
        />
      )}
      <SettingListItem
        iconName="Media"
        text={translateText("PHOTOS_VIDEOS")}
        disabled={isClosed}
        onClick={() =>
          navigationEmit({ type: "navigate", routeName: Screens.chatMedia, params: { chatId } })
        }
      />
      {offers.contactUs && canContactSupport() && (
        <SettingListItem
          iconName="Support"
          text={translateText("CONTACT_US")}
          onClick={() => inBackground("Opening the support chat", contactSupport())}
        />
      )}
      {offers.sharing && (
        <SettingListItem iconName="Share" text={translateText("SHARE_CONTACT")} onClick={share} />
      )}
      {offers.voiceFilter && checkFeatureAccess("voiceChanger") && (
        <SettingListItem
          iconName="VoiceAlteration"
          text={translateText("VOICE_FILTER")}
          value={filter?.displayName}
          onClick={() =>
            navigationEmit({ type: "navigate", routeName: Screens.VoiceFilter, params: { chatId } })
          }
        />
      )}
      {offers.blockUponScreenshot && checkFeatureAccess("screenShotBlock") && (
        <SettingListItem
          iconName="ScreenShotBlock"
          text={translateText("BLOCK_UPON_SCREENSHOT")}
          onClick={() =>
            navigationEmit({ type: "navigate", routeName: Screens.blockUponScreenShot })
          }
        />
      )}
      {offers.verification && (
        <SettingListItem
          iconName="PrivacyIcon"
          text={translateText("ENCRYPTION_PAGE")}
          onClick={() =>
            navigationEmit({
              type: "navigate",
              routeName: Screens.EncryptionDetailPage,
              params: { otherUserNumber: person.userNumber },
            })
          }
        />
      )}
      {offers.mute && (
        <MuteChatComponent componentType={EMuteComponentType.CHAT_DETAILS} chatId={chatId} />
      )}
    </Block>
  );
}

/*
 * Holds what the sender of a preview has chosen: view once, the bubble's duration, whether saving
 * is allowed and the compression. The recipients decide what is on offer, and for chats part of
 * that answer may come only later. A press is turned into the next choices by afterPress, and then
 * either refused with a notice or taken over, with an announcement or a stored setting where
 * needed.
 */
import { useEffect, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { chooseAllowDownload } from "@/messaging/chats/settings";
import { canAnyChatReceiveViewOnce } from "@/messaging/send/viewOnce";
import { currentOffer } from "./currentOffer";
import { isNoteToSelf, type Offer, type Recipients } from "./offer";
import type { Notice } from "./options/CenterToast";
import {
  markViewOnceInfoShown,
  shouldShowViewOnceInfo,
  showViewOnceInfo,
} from "./options/firstUse";
import { afterPress, type Press, type SendChoices } from "./sendChoices";

export type Medium = "PHOTO" | "PHOTOS" | "VIDEO" | "DOCUMENT";

const SET_NOTICE_MS = 2000;
const TOO_OLD_NOTICE_MS = 4000;

function useOffer(to: Recipients): Offer {
  const [offer, setOffer] = useState(() => currentOffer(to));
  // Asks only while the answer is unknown. Storing "yes" or "tooOld" runs the effect again, which
  // then stops at the first check.
  useEffect(() => {
    if (offer.viewOnce !== "unknown" || to.kind !== "chats") return;
    const asked = canAnyChatReceiveViewOnce(to.selectedItems).then((can) =>
      setOffer({ ...offer, viewOnce: can ? "yes" : "tooOld" }),
    );
    inBackground("Asking whether a chat can view once", asked);
  }, [offer, to]);
  return offer;
}

interface Opening {
  to: Recipients;
  bubbleDuration: number;
  allowDownload: boolean;
  medium: Medium;
}

export type Choosing = ReturnType<typeof useSendChoices>;

export function useSendChoices({ to, bubbleDuration, allowDownload, medium }: Opening) {
  const offer = useOffer(to);
  // Set on the first render only. A photo for the note to self begins as ORIGINAL, a video there
  // as COMPRESSED.
  const [choices, setChoices] = useState<SendChoices>(() => ({
    viewOnce: false,
    bubbleDuration,
    allowDownload,
    compressionQuality:
      medium !== "VIDEO" && isNoteToSelf(to, currentUserNumber()) ? "ORIGINAL" : "COMPRESSED",
  }));
  const [notice, setNotice] = useState<Notice>();
  // Counts up from the notice on show, so the same words twice in a row still make a different
  // notice: trigger 1, then 2.
  const tell = (message: string, duration: number) =>
    setNotice({ message, duration, trigger: (notice?.trigger ?? 0) + 1 });

  function announceViewOnce(): void {
    if (shouldShowViewOnceInfo()) {
      markViewOnceInfoShown();
      showViewOnceInfo();
    } else {
      tell(translateText("MEDIA_SET_TO_VIEW_ONCE"), SET_NOTICE_MS);
    }
  }

  function press(pressed: Press): void {
    const next = afterPress(choices, pressed);
    if (next.viewOnce && !choices.viewOnce) {
      // Returns before setChoices, so a refused switch stays off.
      if (offer.viewOnce !== "yes") {
        tell(translateText("VIEW_ONCE_RECIPIENT_OLD_VERSION"), TOO_OLD_NOTICE_MS);
        return;
      }
      announceViewOnce();
    }
    // It may still say that view once is on.
    if (choices.viewOnce && !next.viewOnce) setNotice(undefined);
    // Only the switch itself is remembered, not what view once does to it.
    if (pressed.on === "download" && offer.downloadChoiceOf) {
      const chosen = chooseAllowDownload(pressed.isAllowed, offer.downloadChoiceOf);
      inBackground("Storing who may save", chosen);
    }
    setChoices(next);
  }

  // Hidden while the answer is unknown. With "tooOld" a photo keeps the switch, and pressing it
  // tells why it can't be used; a video has none.
  const showViewOnce =
    offer.viewOnce === "yes" || (offer.viewOnce === "tooOld" && medium !== "VIDEO");
  return { to, medium, offer, showViewOnce, choices, notice, press };
}

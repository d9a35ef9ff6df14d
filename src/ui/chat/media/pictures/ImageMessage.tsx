/*
 * Shows a single picture in its bubble and decides what a tap on it does. `ImageMessage` sends
 * received view-once pictures to a bubble of their own and frames the rest in a box worked out
 * from the message. Inside the frame, the picture is a button whose tap goes to `follow`. Once
 * loaded, a picture of unknown size is measured and its size stored with the message.
 */
import type { SyntheticEvent } from "react";
import { inBackground } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { handleMarketingActions } from "@/services/menus/marketingActions";
import { isMemberOf } from "@/wire/enumeration";
import { EMarketingActions } from "@/wire/enums";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import type { BubbleProps } from "../../bubbles/frame/bubbleProps";
import { openMediaViewer } from "../../bubbles/pictures/openMediaViewer";
import { PhotoThumbnail } from "../../bubbles/pictures/StoredPicture";
import { isReceivedViewOnce } from "../../bubbles/quote/quoteRules";
import { ViewOnceMessage } from "../viewOnce/ViewOnceMessage";
import { Absence } from "./Absence";
import { boxOf, fitPicture, knownSizeOf } from "./box";
import { PictureFrame } from "./PictureFrame";
import styles from "./pictures.module.css";

/** Only an official account decides what a tap on its picture does. */
async function follow(message: MessageRecord): Promise<unknown> {
  // Everybody else's picture opens in the viewer before its content is even looked at for an
  // action.
  if (!isSpecialNumber(message.user)) return openMediaViewer(message);
  const { action, imageunclickable } = visualContentOf(message.content);
  // The tap then does nothing. This comes before the action, so it wins over one that is also set.
  if (imageunclickable === "enable") return;
  // An action that the enumeration doesn't know falls through to the viewer.
  if (isMemberOf(EMarketingActions, action)) return handleMarketingActions(action);
  return openMediaViewer(message);
}

function ChatImageComponent({ message }: { message: MessageRecord }) {
  /** A picture that came without its size holds the right place from now on. */
  function measure({ currentTarget: image }: SyntheticEvent<HTMLImageElement>): void {
    // A size that is already known is left alone, so reloading the picture doesn't write to the
    // database again.
    if (knownSizeOf(message)) return;
    // The natural size is that of the loaded image and not of its place on the screen, which the
    // frame has already shaped.
    const size = fitPicture({ width: image.naturalWidth, height: image.naturalHeight });
    void dbService.updateImageMessageWidthHeightByCreated(message, size);
  }

  return (
    <button
      type="button"
      className={styles.face}
      onClick={() => inBackground("Opening a picture", follow(message))}
    >
      <span className="unseen">{translateText("PHOTO")}</span>
      <PhotoThumbnail
        path={visualContentOf(message.content).path}
        fallback={(reason) => <Absence reason={reason} />}
        onLoad={measure}
      />
    </button>
  );
}

export function ImageMessage(props: BubbleProps) {
  const { message } = props;
  // Must come before the frame, or the picture would be shown in the chat like any other.
  if (isReceivedViewOnce(message)) return <ViewOnceMessage {...props} />;
  return (
    <PictureFrame {...props} box={boxOf(message)}>
      <ChatImageComponent message={message} />
    </PictureFrame>
  );
}

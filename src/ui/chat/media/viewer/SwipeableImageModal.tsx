/*
 * Shows a single picture on the viewer's stage, with a close button and, where a message comes
 * with it, a caption. The created prop decides where the picture comes from: with it, url is
 * looked up as a stored media file, without it as a portrait. A stored file that turns out to be
 * missing closes the viewer, while an unreadable portrait leaves a notice in its place. The
 * caption follows its message on its own, apart from the picture.
 */
import { type MouseEvent, useEffect, useState } from "react";
import { useMediaUrl } from "@/core/media/objectUrls";
import { emitModalData, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { useImageSource } from "@/ui/kit/avatar/useImageSource";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import { useChatChange } from "@/ui/kit/useChatChange";
import type { MessageRecord } from "@/wire/records/message";
import { captionOf } from "../../bubbles/pictures/Caption";
import { Zoomable } from "../../bubbles/pictures/Zoomable";
import { Absence } from "../pictures/Absence";
import { ShownCaption } from "./ShownCaption";
import { Stage } from "./Stage";
import { isOnPicture } from "./taps";
import { readLeft } from "./usePaging";
import styles from "./viewer.module.css";

/**
 * Closes by the modal's name and needs no props, so it can stay outside the component and out of
 * the effect's dependencies.
 */
const close = () => emitModalData("SwipeableImageModal", false);

/** Its writer may edit it while the picture is open, and it goes no later than its message. */
function LatestCaption({ message }: { message: MessageRecord }) {
  // Starts with the message as it was passed, so the caption is there before any change in the
  // chat.
  const [latest, setLatest] = useState<MessageRecord | undefined>(message);
  // Each change in the conversation reads the message again. If nothing comes back, the caption
  // goes.
  useChatChange(message.conversationId, async () => setLatest(await readLeft(message)));
  return latest && <ShownCaption text={captionOf(latest, true)} />;
}

/** One picture: somebody's portrait, or a disappearing message's. */
export function SwipeableImageModal(props: PropsOfModal<"SwipeableImageModal">) {
  const { url, created, message } = props;
  const [isBare, setBare] = useState(false);
  // Both hooks run at every render, as hooks must. The one that isn't meant gets an empty value.
  const portrait = useImageSource(created ? "" : url);
  const file = useMediaUrl(created ? url : undefined);
  const source = portrait.source ?? file.url;
  // Checking created keeps this to stored files; a portrait never closes the viewer this way.
  const hasDisappeared = created !== undefined && file.status === "missing";

  useEffect(() => {
    if (hasDisappeared) close();
  }, [hasDisappeared]);

  function tap(event: MouseEvent): void {
    // Without a message, a tap leaves the controls where they are.
    if (message && isOnPicture(event)) setBare(!isBare);
  }

  return (
    <Stage onClose={close} isBare={isBare}>
      <header {...marksFocus} className={classNames(styles.chrome, styles.header)}>
        <IconButton name="close" size={19} label={translateText("CLOSE")} onClick={close} />
        <h2 className="unseen">{translateText("PHOTO")}</h2>
      </header>
      {/* biome-ignore lint/a11y: a tap only hides the controls, which the keyboard's focus brings back */}
      <div className={classNames(styles.media, styles.lone)} onClick={tap}>
        <Zoomable>
          {source && <img src={source} alt={translateText("PHOTO")} draggable={false} />}
          {!source && !created && !portrait.isLoading && <Absence reason="unreadable" />}
        </Zoomable>
        {message && <LatestCaption key={message.id} message={message} />}
      </div>
    </Stage>
  );
}

import { useEffect } from "react";
import { useMediaUrl } from "@/core/media/objectUrls";
import { emitModalData, type PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { useImageSource } from "@/ui/kit/avatar/useImageSource";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { marksFocus } from "@/ui/kit/gestures/marksFocus";
import { Zoomable } from "../../bubbles/pictures/Zoomable";
import { Absence } from "../pictures/Absence";
import { Stage } from "./Stage";
import styles from "./viewer.module.css";

const close = () => emitModalData("SwipeableImageModal", false);

/** One picture: somebody's portrait, or a disappearing message's. */
export function SwipeableImageModal({ url, created }: PropsOfModal<"SwipeableImageModal">) {
  const portrait = useImageSource(created ? "" : url);
  const file = useMediaUrl(created ? url : undefined);
  const source = portrait.source ?? file.url;
  const hasDisappeared = created !== undefined && file.status === "missing";

  useEffect(() => {
    if (hasDisappeared) close();
  }, [hasDisappeared]);

  return (
    <Stage onClose={close}>
      <header {...marksFocus} className={classNames(styles.chrome, styles.header)}>
        <IconButton name="close" size={19} label={translateText("CLOSE")} onClick={close} />
        <h2 className="unseen">{translateText("PHOTO")}</h2>
      </header>
      <div className={classNames(styles.media, styles.lone)}>
        <Zoomable>
          {source && <img src={source} alt={translateText("PHOTO")} draggable={false} />}
          {!source && !created && !portrait.isLoading && <Absence reason="unreadable" />}
        </Zoomable>
      </div>
    </Stage>
  );
}

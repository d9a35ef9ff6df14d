/*
 * Lets a person choose which part of a picture to keep. The frame is held in percent of the
 * picture, so it doesn't depend on the size at which the picture is drawn. Confirming passes it to
 * `callback` as shares from 0 to 1; cancelling calls the same `callback` with nothing.
 */
import { useState } from "react";
import { type PercentCrop, ReactCrop } from "react-image-crop";
import "react-image-crop/dist/ReactCrop.css";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { useBlobAddress } from "@/ui/kit/useBlobAddress";
import styles from "./ImageCropModal.module.css";

/** Room for two fingers' worth of handles. */
const SMALLEST_FRAME = 48;

/** The largest frame of that shape, in the picture's middle. */
function centred(shape: number, frame = shape): PercentCrop {
  // Both arguments are width divided by height. For a picture of shape 2 and a frame of 1, the
  // width is 50 and the height is capped at 100, so x is 25 and y is 0. Without a frame, the whole
  // picture is taken.
  const width = Math.min(1, frame / shape) * 100;
  const height = Math.min(1, shape / frame) * 100;
  return { unit: "%", x: (100 - width) / 2, y: (100 - height) / 2, width, height };
}

export function ImageCropModal({ picture, frame, callback }: PropsOfModal<"ImageCropModal">) {
  const shape = picture.width / picture.height;
  // Worked out for the first render alone; from then on the state holds what the person has
  // dragged.
  const [crop, setCrop] = useState(() => centred(shape, frame));
  const address = useBlobAddress(picture.file);

  function confirm(): void {
    const { x, y, width, height } = crop;
    callback({ x: x / 100, y: y / 100, width: width / 100, height: height / 100 });
  }

  return (
    <div data-theme="dark" className={styles.cropper}>
      <h1 className={styles.title}>{translateText("CROP_PHOTO")}</h1>
      <div className={styles.stage} style={{ "--shape": shape }}>
        {/* A frame of running dashes would have the whole photo drawn anew sixty times a second. */}
        <ReactCrop
          className="ReactCrop--no-animate"
          crop={crop}
          keepSelection
          ruleOfThirds={frame !== undefined}
          minWidth={SMALLEST_FRAME}
          minHeight={SMALLEST_FRAME}
          onChange={(_pixels, percent) => setCrop(percent)}
        >
          <img src={address} alt={translateText("CHOSEN_PICTURE")} className={styles.picture} />
        </ReactCrop>
      </div>
      <footer className={styles.buttons}>
        <AppButton variant="soft" onClick={() => callback()}>
          {translateText("CANCEL")}
        </AppButton>
        <AppButton onClick={confirm}>{translateText("USE_PHOTO")}</AppButton>
      </footer>
    </div>
  );
}

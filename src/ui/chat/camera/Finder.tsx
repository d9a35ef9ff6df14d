/*
 * Shows a studio's live picture and the two buttons that act on its camera. All three draw only
 * what the camera offers at the moment: a spinner stands in while there is none, the flash button
 * needs a torch, and the flip button needs a camera that can flip.
 */
import { useLayoutEffect, useRef } from "react";
import { useStore } from "@/core/createStore";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import styles from "./camera.module.css";
import type { Studio } from "./studio";
import { usePinch } from "./usePinch";
import type { useFlash } from "./useStudio";

/** The live picture, as large as whatever it stands in. */
export function Finder({ studio, canZoom }: { studio: Studio; canZoom?: boolean }) {
  const camera = useStore(studio, (state) => state.camera);
  const place = useRef<HTMLDivElement>(null);
  // Without canZoom the pinch gets no camera to act on.
  const pinch = usePinch(canZoom ? camera : undefined);
  // The place exists only while there is a camera, so a change of camera runs this again and puts
  // the picture in before the browser paints.
  useLayoutEffect(() => {
    if (place.current) camera?.showIn(place.current);
  }, [camera]);
  return (
    <div className={styles.finder} data-mirrored={camera?.facesPerson} {...pinch}>
      {camera ? <div ref={place} data-testid="livePicture" /> : <ActivityIndicator size={40} />}
    </div>
  );
}

const FLASHES = {
  off: { icon: "flash-off", label: "FLASH_OFF" },
  on: { icon: "flash-on", label: "FLASH_ON" },
  auto: { icon: "flash-auto", label: "FLASH_AUTO" },
} as const;

export function FlashButton({ flash }: { flash: ReturnType<typeof useFlash> }) {
  const { icon, label } = FLASHES[flash.mode];
  return (
    flash.hasTorch && (
      <IconButton name={icon} label={translateText(label)} onClick={() => flash.cycle()} />
    )
  );
}

export function FlipButton({ studio }: { studio: Studio }) {
  const canFlip = useStore(studio, ({ camera }) => camera?.canFlip ?? false);
  return (
    canFlip && (
      <IconButton
        name="SwapCamera"
        size={28}
        label={translateText("FLIP_CAMERA")}
        onClick={studio.flip}
      />
    )
  );
}

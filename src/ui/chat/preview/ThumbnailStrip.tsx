/*
 * Shows a row of small photo buttons and keeps the active one in sight. The parent owns the active
 * index: a press only reports its place, and the row marks and scrolls once the new index comes
 * back as a prop. Each button scales down its own photo after it is mounted.
 */
import { useEffect, useRef, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { useBlobAddress } from "@/ui/kit/useBlobAddress";
import styles from "./preview.module.css";

const THUMBNAIL = { width: 180, height: 180, quality: 70 };

/** A small copy: a row of whole photos would keep them all decoded. */
export function Thumbnail({ file }: { file: Blob }) {
  const [copy, setCopy] = useState<Blob>();
  useEffect(() => {
    const scaled = device.pictures.scale(file, THUMBNAIL).then((small) => setCopy(small.file));
    inBackground("Making a thumbnail", scaled);
  }, [file]);
  // No image is drawn until the first copy is ready, so the button stands empty for a moment.
  const address = useBlobAddress(copy);
  return address ? <img src={address} alt="" /> : null;
}

interface StripProps {
  images: readonly { id: string; file: Blob }[];
  activeImageIndex: number;
  setActiveImageIndex(index: number): void;
}

export function ThumbnailStrip({ images, activeImageIndex, setActiveImageIndex }: StripProps) {
  const strip = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Indexes work here because the buttons are the strip's direct children, in the order of
    // `images`. An index without a button scrolls nothing.
    const active = strip.current?.children[activeImageIndex];
    active?.scrollIntoView({ block: "nearest", inline: "center" });
  }, [activeImageIndex]);

  return (
    <div ref={strip} className={styles.strip}>
      {images.map(({ id, file }, place) => (
        <button
          key={id}
          type="button"
          aria-label={translateText("PHOTO_OF_PHOTOS", place + 1, images.length)}
          aria-current={place === activeImageIndex}
          className={styles.thumbnail}
          onClick={() => setActiveImageIndex(place)}
        >
          <Thumbnail file={file} />
        </button>
      ))}
    </div>
  );
}

/*
 * Shows a photo file as a zoomable image, and nothing while it has no address.
 */
import { useBlobAddress } from "@/ui/kit/useBlobAddress";
import { Zoomable } from "../bubbles/pictures/Zoomable";
import styles from "./preview.module.css";

interface ItemProps {
  file: Blob;
  label: string;
  isActive: boolean;
}

/** One page of the preview. A new picture starts unzoomed. */
export function ChatImageModalItem({ file, label, isActive }: ItemProps) {
  // The address is also the key below: a new one mounts a fresh Zoomable.
  const address = useBlobAddress(file);
  if (!address) return null;
  return (
    <Zoomable key={address} isCurrent={isActive}>
      <img src={address} alt={label} className={styles.medium} />
    </Zoomable>
  );
}

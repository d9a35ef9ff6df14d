import type { ReactNode } from "react";
import { classNames } from "../classNames";
import { Layer, type LayerPlace } from "./Layer";
import styles from "./layers.module.css";
import { type PresenceProps, usePresence } from "./usePresence";

interface CoverProps extends PresenceProps, LayerPlace {
  /** `none` is there with the next paint, as a lock must be. */
  animation?: "slide" | "fade" | "none";
  transparent?: boolean;
  wide?: boolean;
  describedBy?: string;
  className?: string;
  children: ReactNode;
}

/** A layer as large as the column, or wider. */
export function Cover({
  open,
  onClose,
  onClosed,
  animation = "slide",
  transparent,
  className,
  ...layer
}: CoverProps) {
  if (!usePresence(open, onClosed)) return null;
  return (
    <Layer
      {...layer}
      closing={!open}
      onDismiss={onClose}
      className={classNames(
        styles.cover,
        styles[animation],
        !transparent && styles.opaque,
        className,
      )}
    />
  );
}

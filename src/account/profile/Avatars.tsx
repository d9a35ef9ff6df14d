/*
 * Draws the avatars as a scrolling grid of radio buttons, with an arrow as a hint that more lie
 * below. The choice isn't kept here: selectedId comes from the caller, and a change goes back
 * through onSelect.
 */
import { type UIEvent, useId, useState } from "react";
import { translateText } from "@/core/texts";
import { type AvatarPicture, avatarPictures } from "@/core/theme/avatarPictures";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./Avatars.module.css";

/** The hint that there is more goes when the end is this near. */
const NEAR_THE_END = 20;

interface AvatarsProps {
  /**
   * Undefined leaves every avatar unchecked, as it does for a photo.
   */
  selectedId: number | undefined;
  disabled: boolean;
  onSelect: (avatar: AvatarPicture) => void;
}

export function Avatars({ selectedId, disabled, onSelect }: AvatarsProps) {
  const [hasMore, setHasMore] = useState(true);
  // Radio buttons belong together by name; an id of its own keeps two grids from sharing one
  // choice.
  const group = useId();
  // With a height of 900 in a window of 400, a scrollTop of 480 leaves 20, which isn't more than
  // 20, so the hint goes.
  const onScroll = ({ currentTarget: grid }: UIEvent) =>
    setHasMore(grid.scrollHeight - grid.scrollTop - grid.clientHeight > NEAR_THE_END);

  return (
    <div className={styles.panel}>
      <div
        role="radiogroup"
        aria-label={translateText("SELECT_YOUR_AVATAR")}
        className={styles.grid}
        onScroll={onScroll}
      >
        {avatarPictures.map((avatar, index) => (
          <label key={avatar.avatarId} className={styles.tile}>
            <img src={avatar.avatarPath} alt="" loading="lazy" draggable={false} />
            <input
              type="radio"
              name={group}
              aria-label={translateText("AVATAR_NUMBER", index + 1)}
              checked={avatar.avatarId === selectedId}
              disabled={disabled}
              onChange={() => onSelect(avatar)}
            />
          </label>
        ))}
      </div>
      {hasMore && (
        <span className={styles.hint}>
          <Icon name="arrow-down" size={18} />
        </span>
      )}
    </div>
  );
}

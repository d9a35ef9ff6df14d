import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import type { MessageRecord } from "@/wire/records/message";
import styles from "./pictures.module.css";

/** In the corner of one's own photo or video that the others can open once, and whether they have. */
export function ViewOnceSign({ message: { metaData } }: { message: MessageRecord }) {
  if (!metaData.viewOnce) return null;
  return (
    <span className={classNames(styles.viewOnce, metaData.viewOnceViewed && styles.opened)}>
      <Icon name="ViewOnce" size={18} label={translateText("VIEW_ONCE")} />
      {metaData.viewOnceViewed && translateText("OPENED")}
    </span>
  );
}

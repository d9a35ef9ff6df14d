import { type TextKey, translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./info.module.css";

export function WarningNotice({ title, lines }: { title: TextKey; lines: readonly TextKey[] }) {
  return (
    <div className={classNames(styles.notice, styles.centred)}>
      <Icon name="warning" size={48} className={styles.warning} />
      <h2>{translateText(title)}</h2>
      {lines.map((line) => (
        <p key={line}>{translateText(line)}</p>
      ))}
    </div>
  );
}

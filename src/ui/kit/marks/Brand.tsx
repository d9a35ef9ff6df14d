import { classNames, px } from "../classNames";
import styles from "./Brand.module.css";

export function Logo({ size, className }: { size?: number; className?: string }) {
  return <span className={classNames(styles.logo, className)} style={{ "--logo": px(size) }} />;
}

export function Wordmark({ className }: { className?: string }) {
  return <span role="img" aria-label="Yarvo" className={classNames(styles.wordmark, className)} />;
}

export function TradeMarkComponent() {
  return (
    <span aria-hidden className={styles.tradeMark}>
      ᵀᴹ
    </span>
  );
}

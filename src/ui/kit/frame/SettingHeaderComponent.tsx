import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "../buttons/IconButton";
import { TextButton } from "../buttons/TextButton";
import { classNames } from "../classNames";
import { TradeMarkComponent } from "../marks/Brand";
import styles from "./SettingHeaderComponent.module.css";

interface HeaderProps {
  title?: string;
  showTradeMark?: boolean;
  restrictHeadingInOneLine?: boolean;
  hideBorder?: boolean;
  /** Without it there is no back control. */
  onBack?: () => void;
  /** The back control is "Cancel", in place of the arrow. */
  showText?: boolean;
  /** In place of the back control. */
  left?: ReactNode;
  /** Shows "Select" on the right. */
  onSelectPress?: () => void;
  /** "Cancel" and "Select all" replace whatever else stands left and right. */
  selectionMode?: boolean;
  onCancelSelection?: () => void;
  onSelectAll?: () => void;
  /** "Select all" then takes the whole selection back. */
  areAllSelected?: boolean;
  className?: string;
  /** The screen's own controls, on the right. */
  children?: ReactNode;
}

function leftOf({ selectionMode, onCancelSelection, left, onBack, showText }: HeaderProps) {
  const cancel = translateText("CANCEL");
  if (selectionMode) return <TextButton onClick={onCancelSelection}>{cancel}</TextButton>;
  if (left || !onBack) return left;
  const back = { onClick: onBack, "data-testid": "back" };
  if (showText) return <TextButton {...back}>{cancel}</TextButton>;
  return <IconButton {...back} name="Back-01" size={26} label={translateText("BACK")} />;
}

function rightOf(props: HeaderProps) {
  const { selectionMode, onSelectAll, areAllSelected, onSelectPress, children } = props;
  if (selectionMode) {
    const text = translateText(areAllSelected ? "DESELECT_ALL" : "SELECT_ALL");
    return <TextButton onClick={onSelectAll}>{text}</TextButton>;
  }
  if (onSelectPress)
    return <TextButton onClick={onSelectPress}>{translateText("SELECT")}</TextButton>;
  return children;
}

export function SettingHeaderComponent(props: HeaderProps) {
  return (
    <header
      className={classNames(styles.header, !props.hideBorder && styles.ruled, props.className)}
    >
      <div className={styles.left}>{leftOf(props)}</div>
      {props.title && (
        <h1 className={classNames(styles.title, props.restrictHeadingInOneLine && "one-line")}>
          {props.title}
          {props.showTradeMark && <TradeMarkComponent />}
        </h1>
      )}
      <div className={styles.right}>{rightOf(props)}</div>
    </header>
  );
}

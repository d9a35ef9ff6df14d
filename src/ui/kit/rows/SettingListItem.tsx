import type { ComponentProps, ReactNode } from "react";
import { isConcealing } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { translateText } from "@/core/texts";
import { isOn } from "@/wire/json";
import { classNames } from "../classNames";
import { SwitchComponent } from "../fields/SwitchComponent";
import { unlessSecondTap } from "../gestures/doubleTap";
import { Icon, type IconName } from "../icons/Icon";
import { PulseAnimation } from "../marks/Badge";
import { Logo, TradeMarkComponent } from "../marks/Brand";
import styles from "./settings.module.css";

interface BlockProps {
  title?: string;
  /** Explains the block, under it. */
  note?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A tinted card of settings rows. */
export function Block({ title, note, className, children }: BlockProps) {
  return (
    <section className={className}>
      {title && <h2 className={styles.blockTitle}>{title}</h2>}
      <div className={styles.block}>{children}</div>
      {note && <p className={styles.note}>{note}</p>}
    </section>
  );
}

/** An icon on the small speech bubble of the logo. */
export function Plate({ iconName }: { iconName: IconName | "logo" }) {
  return (
    <span className={styles.plate}>
      {iconName === "logo" ? <Logo size={20} /> : <Icon name={iconName} duotone />}
    </span>
  );
}

interface RowText {
  text: string;
  /** A second, smaller line. */
  detail?: ReactNode;
  iconName?: IconName | "logo";
  showTradeMark?: boolean;
}

function RowLabel({ text, detail, iconName, showTradeMark }: RowText) {
  return (
    <>
      {iconName && <Plate iconName={iconName} />}
      <span className={styles.label}>
        {text}
        {showTradeMark && <TradeMarkComponent />}
        {detail && <small className={styles.detail}>{detail}</small>}
      </span>
    </>
  );
}

interface SettingListItemProps extends RowText, Omit<ComponentProps<"button">, "value"> {
  /** The present choice, before the arrow. */
  value?: ReactNode;
  destructive?: boolean;
  /** A tick in place of dot and arrow. Given for each row of a choice, which may be changed as quickly as one likes. */
  showAdded?: boolean;
  /** Shows until both ways of recovery are set up, or always with `forceShowRedDot`. */
  showRedDot?: boolean;
  forceShowRedDot?: boolean;
  /** For a row that leads nowhere: it acts at once, and a hasty second tap doesn't undo that. */
  DontShowArrow?: boolean;
}

function isRecoveryComplete(): boolean {
  const { isRecoveryPPAdded, isRecoverySQAdded } = corvelService.get();
  return !isConcealing() && isOn(isRecoveryPPAdded) && isOn(isRecoverySQAdded);
}

export function SettingListItem({
  text,
  detail,
  iconName,
  showTradeMark,
  value,
  destructive,
  showAdded,
  showRedDot,
  forceShowRedDot,
  DontShowArrow,
  className,
  onClick,
  ...button
}: SettingListItemProps) {
  const hasDot = !showAdded && showRedDot && (forceShowRedDot || !isRecoveryComplete());
  const isAction = DontShowArrow && showAdded === undefined;
  return (
    <button
      type="button"
      aria-description={hasDot ? translateText("NEEDS_ATTENTION") : undefined}
      {...button}
      onClick={isAction && onClick ? unlessSecondTap(onClick) : onClick}
      className={classNames(
        styles.setting,
        iconName && styles.plated,
        Boolean(value) && styles.valued,
        destructive && styles.danger,
        className,
      )}
    >
      <RowLabel {...{ text, detail, iconName, showTradeMark }} />
      {value && <span className={styles.value}>{value}</span>}
      {hasDot && <PulseAnimation className={styles.dot} />}
      {showAdded && (
        <Icon name="checkmark-circle" label={translateText("IS_CHOSEN")} className={styles.tick} />
      )}
      {!showAdded && !DontShowArrow && <Icon name="caret-right" className={styles.arrow} />}
    </button>
  );
}

type SettingSwitchProps = RowText & Omit<ComponentProps<typeof SwitchComponent>, "label">;

/** A settings row that is a switch; the whole row presses it. */
export function SettingSwitch({
  text,
  detail,
  iconName,
  showTradeMark,
  className,
  ...control
}: SettingSwitchProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button, which a label can name
    <label
      className={classNames(
        styles.setting,
        iconName && styles.plated,
        control.disabled && styles.resting,
        className,
      )}
    >
      <RowLabel {...{ text, detail, iconName, showTradeMark }} />
      <SwitchComponent label={text} {...control} className={styles.switch} />
    </label>
  );
}

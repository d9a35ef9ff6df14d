/*
 * Renders a title with text under it, in a compact or a full layout. In the full one,
 * `textString2` gets a paragraph only when it isn't empty.
 */
import { classNames } from "@/ui/kit/classNames";
import styles from "./widgets.module.css";

interface HeadingTextProps {
  title: string;
  /** The compact form: `subTitle` in place of the paragraphs. */
  hideSubDetail?: boolean;
  subTitle?: string;
  detail?: string;
  textString2?: string;
  /** The paragraphs are centred, not justified. */
  centerAlign?: boolean;
}

export function HeadingText(props: HeadingTextProps) {
  // Returning here means that `detail`, `textString2` and `centerAlign` have no effect in the
  // compact form.
  if (props.hideSubDetail) {
    return (
      <hgroup className={styles.compact}>
        <h2>{props.title}</h2>
        <p>{props.subTitle}</p>
      </hgroup>
    );
  }
  return (
    <hgroup className={classNames(styles.full, props.centerAlign && styles.centred)}>
      <h2>{props.title}</h2>
      <p>{props.detail}</p>
      {props.textString2 && <p>{props.textString2}</p>}
    </hgroup>
  );
}

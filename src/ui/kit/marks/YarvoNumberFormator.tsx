import { toastFailure } from "@/api/tellFailure";
import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { formatNumber } from "@/wire/numbers";
import { classNames } from "../classNames";
import { useLongPress } from "../gestures/useLongPress";

interface NumberProps {
  number: string | null | undefined;
  /** The text is a link: shown and copied unchanged. */
  isLink?: boolean;
  /** Without it a plain press copies too, so that the control is never dead. */
  onPress?: () => void;
  className?: string;
}

async function copy(text: string, isLink?: boolean): Promise<void> {
  try {
    await device.links.setClipboard(text);
    alertService.show(translateText(isLink ? "LINK_COPIED" : "YARVO_NUMBER_COPIED"));
  } catch (error) {
    toastFailure("copying", error, translateText("COPY_FAILED"));
  }
}

/** A Quon in threes; a long press copies it. */
export function YarvoNumberFormator({ number, isLink, onPress, className }: NumberProps) {
  const text = isLink ? (number ?? "") : formatNumber(number ?? "");
  const copyText = () => void copy(text, isLink);
  const longPress = useLongPress(copyText);
  if (!number) return null;
  return (
    <button
      type="button"
      {...longPress}
      className={classNames(!isLink && "quon", className)}
      onClick={onPress ?? copyText}
    >
      {text}
    </button>
  );
}

import type { CSSProperties } from "react";
import { getChatBgColor } from "@/services/chat/looks";
import type { MessageRecord } from "@/wire/records/message";

/** Only for a chosen chat theme: the app's own colours are in the style sheet, and follow its theme. */
export function bubbleColors(message: MessageRecord, theme: string): CSSProperties | undefined {
  const colors = getChatBgColor(message, theme);
  if (!message.isMine || colors.key.startsWith("original")) return undefined;
  return {
    "--fill": `linear-gradient(${colors.gradientAngle}deg, ${colors.bg.join(", ")})`,
    "--tail": colors.messageTailColor,
    "--ink": colors.text,
    "--ink-soft": colors.timeColor,
    "--ink-faint": colors.unfilledDot,
    "--ink-accent": colors.mentionTextColor,
    "--inlay": colors.secondaryBg,
  };
}

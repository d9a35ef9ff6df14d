import type { CSSProperties } from "react";
import { getChatBgColor } from "@/services/chat/looks";
import type { MessageRecord } from "@/wire/records/message";

/** Colours a card of the footer as the bubble that it stands for. */
export function bubbleColorsOf(message: Pick<MessageRecord, "user" | "isMine">): CSSProperties {
  const { bg, gradientAngle, text, timeColor, mentionTextColor } = getChatBgColor(message);
  return {
    "--ink-soft": timeColor,
    "--ink-accent": mentionTextColor,
    background: `linear-gradient(${gradientAngle}deg, ${bg.join(", ")})`,
    color: text,
  };
}

import { Fragment, type ReactNode } from "react";
import { type TextKey, translateText } from "@/core/texts";

interface SentenceProps {
  text: TextKey;
  /** What stands at `{0}`, `{1}`, … */
  parts: readonly ReactNode[];
}

/** A text with elements in it, which each language puts where they belong. */
export function Sentence({ text, parts }: SentenceProps) {
  return translateText(text)
    .split(/\{(\d+)\}/)
    .map((piece, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a piece has nothing but its place
      <Fragment key={index}>{index % 2 === 0 ? piece : parts[Number(piece)]}</Fragment>
    ));
}

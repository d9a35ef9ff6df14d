import { translateText } from "@/core/texts";
import { BubbleFrame } from "../bubbles/frame/BubbleFrame";
import { BubbleMeta } from "../bubbles/marks/BubbleMeta";
import type { BubbleProps } from "./bubbleProps";

/** Stands in for a kind of message that has no bubble yet. Seeing it starts no countdown. */
export function UnavailableMessage(props: BubbleProps) {
  return (
    <BubbleFrame {...props}>
      <em>{translateText("MESSAGE_KIND_UNAVAILABLE")}</em>
      <BubbleMeta message={props.message} />
    </BubbleFrame>
  );
}

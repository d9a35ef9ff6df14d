import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { BubbleFrame } from "../bubbles/frame/BubbleFrame";
import { BubbleMeta } from "../bubbles/marks/BubbleMeta";
import type { BubbleProps } from "./bubbleProps";

function standIn(draw: () => ReactNode) {
  return (props: BubbleProps) => (
    <BubbleFrame {...props}>
      {draw()}
      <BubbleMeta message={props.message} />
    </BubbleFrame>
  );
}

/** Stands in for a message whose bubble is on its way. Seeing it starts no countdown. */
export const LoadingMessage = standIn(() => <ActivityIndicator />);

/** Its bubble couldn't be loaded, as without a line. */
export const UnavailableMessage = standIn(() => (
  <em>{translateText("MESSAGE_KIND_UNAVAILABLE")}</em>
));

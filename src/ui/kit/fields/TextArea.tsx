import type { ComponentProps } from "react";

/**
 * A field of several lines. Unless a field says "off", the browser notes what is typed there, to have it back after a crash:
 * in a file of its own, which isn't encrypted, and which no erasure reaches.
 */
export function TextArea(props: ComponentProps<"textarea">) {
  // biome-ignore lint/correctness/noRestrictedElements: this is what the others use
  return <textarea autoComplete="off" {...props} />;
}

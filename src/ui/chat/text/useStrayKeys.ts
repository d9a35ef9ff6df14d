import { type RefObject, useEffect } from "react";
import { isOutOfReach } from "@/ui/kit/layers/focus";

/**
 * Whether a key was typed or a text pasted outside every field, as after a click on the messages. A
 * blank there turns the page.
 */
function isForField({ key, code, ctrlKey, metaKey, altKey, target }: KeyboardEvent): boolean {
  const isPaste = (ctrlKey || metaKey) && (key.toLowerCase() === "v" || code === "KeyV");
  const isLetter = key.length === 1 && key !== " " && !ctrlKey && !metaKey;
  if (altKey || !(isPaste || isLetter)) return false;
  return !(target instanceof Element && target.matches("input, textarea"));
}

/** Brings the caret into the field for such a key, unless something covers it. */
export function useStrayKeys(field: RefObject<HTMLTextAreaElement | null>): void {
  useEffect(() => {
    const takeKey = (event: KeyboardEvent) => {
      if (!isOutOfReach(field.current) && isForField(event))
        field.current?.focus({ preventScroll: true });
    };
    addEventListener("keydown", takeKey);
    return () => removeEventListener("keydown", takeKey);
  }, [field]);
}

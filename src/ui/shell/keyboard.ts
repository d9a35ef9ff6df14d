import { useEffect, useState } from "react";
import { device } from "@/device";

/** A keyboard takes more of the window's height than the browser's own bars ever do. */
const SHARE_LEFT_BY_KEYBOARD = 0.8;
/** By then a keyboard that goes with its field has given the height back. */
const KEYBOARD_GOES_MS = 500;

function focusedField(): HTMLElement | undefined {
  const element = document.activeElement;
  const isField = element instanceof HTMLElement && element.matches(":read-write");
  return isField ? element : undefined;
}

export function dismissKeyboard(): void {
  focusedField()?.blur();
}

/** For a mouse press on what opens a layer: the field that is written in gets the focus back after it. */
export const keepField = (event: Pick<Event, "preventDefault">) => event.preventDefault();

/** For what opens a modal, which takes the keyboard away: whoever was writing goes on afterwards. */
export async function returnToField<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  const field = focusedField();
  const answer = await ask();
  // By the next frame the modal is out of the way.
  requestAnimationFrame(() => field?.focus({ preventScroll: true }));
  return answer;
}

const leftFields = new WeakSet<HTMLElement>();

/** The keyboard goes as the person leaves the app, and its field is noted for the return. */
export function leaveField(): void {
  const field = focusedField();
  if (field) leftFields.add(field);
  field?.blur();
}

/** True once for each time that the person left the app from this field. */
export const wasLeftInField = (field: HTMLElement): boolean => leftFields.delete(field);

/** The page is told nothing of the keyboard: it sees its window shrink while a field has the focus. */
export function useKeyboardOpen(): boolean {
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    let fullHeight = device.display.getVisibleHeight();
    function measure(): void {
      const height = device.display.getVisibleHeight();
      if (!focusedField()) fullHeight = height;
      setOpen(height < fullHeight * SHARE_LEFT_BY_KEYBOARD);
    }
    // A phone that was turned while a field had the focus keeps its height when the field is left.
    let timer: ReturnType<typeof setTimeout> | undefined;
    function measureLater(): void {
      clearTimeout(timer);
      timer = setTimeout(measure, KEYBOARD_GOES_MS);
    }
    document.addEventListener("focusout", measureLater);
    const stopWatching = device.display.onResize(measure);
    return () => {
      document.removeEventListener("focusout", measureLater);
      clearTimeout(timer);
      stopWatching();
    };
  }, []);
  return isOpen;
}

import { createContext, type ReactNode, useEffect, useState } from "react";
import { isForInputMethod } from "@/device/shared/inputMethod";
import { watchFocusRings } from "./focusRings";
import { dismissTopLayer, setScreensElement, topLayerElement } from "./layerStack";
import styles from "./layers.module.css";
import { setShield, watchPresses } from "./secondTap";

/** Where layers and toasts are drawn: the column, beside the screens. */
export const ColumnContext = createContext<HTMLElement | null>(null);

const FOCUSABLE = ":is(a[href], button, input, textarea, select, [tabindex]):not(:disabled)";

/** Inert keeps Tab off what lies below; this keeps it from leaving for the browser's own bars. */
function wrapFocus(event: KeyboardEvent, layer: HTMLElement): void {
  const stops = [...layer.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) =>
      element.tabIndex >= 0 && !element.closest("[inert]") && element.getClientRects().length > 0,
  );
  if (event.shiftKey) stops.reverse();
  const atEnd = document.activeElement === stops.at(-1);
  if (!atEnd && document.activeElement !== layer) return;
  event.preventDefault();
  stops[0]?.focus();
}

function handleKey(event: KeyboardEvent): void {
  const layer = topLayerElement();
  if (!layer || event.defaultPrevented || isForInputMethod(event)) return;
  if (event.key === "Tab") wrapFocus(event, layer);
  // An Escape key that is held down would close whatever lies beneath as well.
  if (event.key === "Escape" && !event.repeat && dismissTopLayer()) event.preventDefault();
}

/** Other apps' forms refuse a number with the marks that `keepNumbers` sets. */
function copyWithoutMarks(event: ClipboardEvent): void {
  const { target, clipboardData } = event;
  // A field's text is copied as it is; some browsers keep a selection beside it.
  if (target instanceof Element && target.matches("input, textarea")) return;
  const selected = String(getSelection());
  const plain = selected.replace(/[\u2066\u2069]/g, "");
  if (plain === selected) return;
  clipboardData?.setData("text/plain", plain);
  event.preventDefault();
}

/** A plain mouse wheel turns one way only: where nothing runs down, it moves the row that runs sideways. */
function turnSideways({ target, deltaX, deltaY, ctrlKey, shiftKey, defaultPrevented }: WheelEvent) {
  if (deltaX !== 0 || ctrlKey || shiftKey || defaultPrevented) return;
  const scrolls = (overflow: string) => overflow === "auto" || overflow === "scroll";
  let row: Element | undefined;
  for (let box = target instanceof Element ? target : null; box; box = box.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(box);
    if (scrolls(overflowY) && box.scrollHeight > box.clientHeight) return;
    if (scrolls(overflowX) && box.scrollWidth > box.clientWidth) row ??= box;
  }
  if (row) row.scrollLeft += deltaY;
}

/** The root of the page: one phone-wide column that holds the screens and every layer over them. */
export function AppWindow({ children }: { children: ReactNode }) {
  const [column, setColumn] = useState<HTMLElement | null>(null);
  useEffect(() => {
    document.addEventListener("keydown", handleKey);
    document.addEventListener("copy", copyWithoutMarks);
    document.addEventListener("wheel", turnSideways, { passive: true });
    return () => {
      document.removeEventListener("keydown", handleKey);
      document.removeEventListener("copy", copyWithoutMarks);
      document.removeEventListener("wheel", turnSideways);
    };
  }, []);
  useEffect(watchFocusRings, []);
  useEffect(watchPresses, []);

  return (
    <div className="window">
      <div className="column" ref={setColumn}>
        <ColumnContext value={column}>
          <div className={styles.screens} ref={setScreensElement}>
            {children}
          </div>
        </ColumnContext>
      </div>
      {/* A mouse that presses it takes the focus from nobody. */}
      <div
        aria-hidden
        ref={setShield}
        className={styles.shield}
        onMouseDown={(event) => event.preventDefault()}
        onContextMenu={(event) => event.preventDefault()}
      />
    </div>
  );
}

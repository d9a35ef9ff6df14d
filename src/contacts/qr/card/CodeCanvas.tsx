/*
 * Draws a text as a QR code on a square canvas, and again whenever the text changes.
 */
import { type ComponentProps, useEffect, useRef } from "react";
import { inBackground } from "@/core/debugLog";
import { drawCode } from "./drawCode";

const PIXELS = 600;

interface CodeProps extends ComponentProps<"canvas"> {
  text: string;
  "aria-label": string;
}

/** Shows `text` as a QR code. */
export function CodeCanvas({ text, ...attributes }: CodeProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const context = canvas.current?.getContext("2d");
    if (!context) return;
    // The canvas element is reused for a new text, so the old code is wiped before the next is
    // drawn.
    context.clearRect(0, 0, PIXELS, PIXELS);
    inBackground("Drawing a code", drawCode(context, text, { x: 0, y: 0, side: PIXELS }));
  }, [text]);
  // The caller's attributes come first, so they can't replace the ref or the size that the drawing
  // relies on.
  return <canvas {...attributes} ref={canvas} width={PIXELS} height={PIXELS} role="img" />;
}

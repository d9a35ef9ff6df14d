import type { PDFPageProxy } from "pdfjs-dist";
import * as z from "zod/mini";
import { logPdfFailure } from "./failures";

/** Phones refuse larger canvases, or run out of memory with a few of them. */
const MOST_PIXELS = 8_000_000;
const LONGEST_SIDE = 8192;

interface Size {
  width: number;
  height: number;
}

/** The scale at which a page is `wanted` pixels wide, as far as a canvas can hold that. */
export function scaleFor({ width, height }: Size, wanted: number): number {
  const byArea = Math.sqrt(MOST_PIXELS / (width * height));
  return Math.min(wanted / width, byArea, LONGEST_SIDE / Math.max(width, height));
}

/** On a new canvas, so that the one on the screen stays until this one is whole. */
export async function drawPage(page: PDFPageProxy, pixelsAcross: number, signal: AbortSignal) {
  signal.throwIfAborted();
  const scale = scaleFor(page.getViewport({ scale: 1 }), pixelsAcross);
  const viewport = page.getViewport({ scale });
  const canvas = document.createElement("canvas");
  canvas.width = Math.ceil(viewport.width);
  canvas.height = Math.ceil(viewport.height);
  const task = page.render({ canvas, viewport });
  signal.addEventListener("abort", () => task.cancel());
  await task.promise;
  return canvas;
}

const linkAnnotation = z.object({
  id: z.string(),
  subtype: z.literal("Link"),
  url: z.string(),
  rect: z.tuple([z.number(), z.number(), z.number(), z.number()]),
});

const percent = (part: number, whole: number) => `${(100 * part) / whole}%`;

async function linksOf(page: PDFPageProxy) {
  const view = page.getViewport({ scale: 1 });
  return (await page.getAnnotations()).flatMap((annotation: unknown) => {
    const link = linkAnnotation.safeParse(annotation).data;
    if (!link) return [];
    const [x1, y1] = view.convertToViewportPoint(link.rect[0], link.rect[1]);
    const [x2, y2] = view.convertToViewportPoint(link.rect[2], link.rect[3]);
    const place = {
      left: percent(Math.min(x1, x2), view.width),
      top: percent(Math.min(y1, y2), view.height),
      width: percent(Math.abs(x2 - x1), view.width),
      height: percent(Math.abs(y2 - y1), view.height),
    };
    return [{ id: link.id, url: link.url, place }];
  });
}

async function wordsOf(page: PDFPageProxy): Promise<string> {
  const { items } = await page.getTextContent();
  return items.map((item) => ("str" in item ? item.str + (item.hasEOL ? "\n" : "") : "")).join("");
}

export type PageContents = Awaited<ReturnType<typeof readPage>>;

/**
 * Reads a page's links, and its words for a screen reader. The page is worth showing without
 * either.
 */
export async function readPage(page: PDFPageProxy) {
  const or =
    <Nothing>(nothing: Nothing) =>
    (error: unknown) => {
      logPdfFailure("Reading a PDF's page", error);
      return nothing;
    };
  const [links, words] = await Promise.all([
    linksOf(page).catch(or([])),
    wordsOf(page).catch(or("")),
  ]);
  return { links, words };
}

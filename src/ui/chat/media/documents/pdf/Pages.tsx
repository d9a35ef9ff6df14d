/*
 * Lays out a PDF's pages in one scroller and draws those near the screen. `Pages` owns the
 * scroller, zoom and width and passes them to each `Page`, which watches its own distance and
 * draws, redraws or drops its canvas. Once drawn, a page also gets its words as unseen text and
 * its links as buttons over the canvas.
 */
import type { PDFDocumentProxy } from "pdfjs-dist";
import { type RefObject, useEffect, useRef, useState } from "react";
import { translateText } from "@/core/texts";
import { openLink } from "@/services/links/openLink";
import viewer from "../viewer.module.css";
import { drawPage, type PageContents, readPage } from "./drawPage";
import { logPdfFailure } from "./failures";
import styles from "./pdf.module.css";
import { useZoom } from "./useZoom";

/** A file may claim any number. */
const MOST_PAGES = 3000;

interface PageProps {
  pdf: PDFDocumentProxy;
  /**
   * Counted from 1, as PDF.js does.
   */
  number: number;
  zoom: number;
  /** The scroller's width. */
  width: number;
  scroller: RefObject<HTMLElement | null>;
}

/** Holds a canvas only while it is near the screen. */
function Page({ pdf, number, zoom, width, scroller }: PageProps) {
  // React renders this element empty; the canvas is put in and taken out by hand.
  const sheet = useRef<HTMLDivElement>(null);
  const [isNear, setNear] = useState(false);
  // Stays when the canvas is dropped, so a page seen once keeps its height and the scroll position
  // doesn't jump.
  const [aspectRatio, setAspectRatio] = useState<number>();
  const [contents, setContents] = useState<PageContents | "damaged">();

  useEffect(() => {
    // The margin adds one height of the scroller above and below, so pages are drawn before they
    // come into view. Of several entries the last is the newest.
    const observer = new IntersectionObserver(
      (entries) => setNear(entries.at(-1)?.isIntersecting ?? false),
      { root: scroller.current, rootMargin: "100% 0px" },
    );
    if (sheet.current) observer.observe(sheet.current);
    return () => observer.disconnect();
  }, [scroller]);

  useEffect(() => {
    // Drops the canvas to free its memory, or waits while there is no width to fit.
    // `replaceChildren` returns nothing, so the effect has no cleanup in this case.
    if (!isNear || !width) return sheet.current?.replaceChildren();
    const leaving = new AbortController();
    const { signal } = leaving;
    async function show(): Promise<void> {
      const page = await pdf.getPage(number);
      const paper = page.getViewport({ scale: 1 });
      setAspectRatio(paper.width / paper.height);
      // Canvas pixels across, with at least two for each CSS pixel: a width of 400 at zoom 1.5 on
      // a plain screen gives 400 * 1.5 * 2 = 1200.
      const across = width * zoom * Math.max(devicePixelRatio, 2);
      // PDF.js keeps a page's resources until `cleanup`, so they are released whether or not the
      // drawing succeeds.
      const canvas = await drawPage(page, across, signal).finally(() => page.cleanup());
      if (signal.aborted) return;
      // The old canvas stays until this point, so a change of zoom doesn't blank the page while
      // the new one is drawn.
      sheet.current?.replaceChildren(canvas);
      setContents(await readPage(page));
    }
    show().catch((error: unknown) => {
      // Leaving or zooming aborts the drawing, and an error that follows doesn't mean the page is
      // damaged.
      if (signal.aborted) return;
      logPdfFailure("Drawing a PDF's page", error);
      setContents("damaged");
    });
    return () => leaving.abort();
  }, [pdf, number, zoom, width, isNear]);

  return (
    <section
      aria-label={translateText("PAGE_OF", number, pdf.numPages)}
      className={styles.page}
      style={{ aspectRatio }}
    >
      <div ref={sheet} className={styles.sheet} />
      {contents === "damaged" && <p className={viewer.note}>{translateText("PAGE_UNREADABLE")}</p>}
      {typeof contents === "object" && (
        <>
          <p className="unseen">{contents.words}</p>
          {contents.links.map(({ id, url, place }) => (
            <button
              key={id}
              type="button"
              title={url}
              className={styles.link}
              style={place}
              onClick={() => openLink(url)}
            />
          ))}
        </>
      )}
    </section>
  );
}

/** All pages of a document, one under the other, fitted to the width. */
export function Pages({ pdf }: { pdf: PDFDocumentProxy }) {
  const scroller = useRef<HTMLDivElement>(null);
  const { zoom, width, stepZoom, gestures } = useZoom(scroller);
  // A file that claims 5000 pages gets numbers 1 to 3000, and the note below them says that this
  // is only the beginning.
  const numbers = Array.from({ length: Math.min(pdf.numPages, MOST_PAGES) }, (_, at) => at + 1);

  return (
    <div className={styles.desk}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
      <div {...gestures} ref={scroller} tabIndex={0} className={styles.scroller}>
        {numbers.map((number) => (
          <Page
            key={number}
            pdf={pdf}
            number={number}
            zoom={zoom}
            width={width}
            scroller={scroller}
          />
        ))}
        {pdf.numPages > MOST_PAGES && (
          <p className={viewer.note}>{translateText("PREVIEW_SHOWING_BEGINNING_ONLY")}</p>
        )}
      </div>
      <button type="button" className={styles.zoom} onClick={stepZoom}>
        {translateText("ZOOM_PERCENT", Math.round(zoom * 100))}
      </button>
    </div>
  );
}

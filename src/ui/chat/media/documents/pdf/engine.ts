/**
 * PDF.js. A file is parsed in a worker of its own and drawn on a canvas; its scripts and forms
 * have no engine here, and all that it may ask for is in the table of resources.
 */
import { getDocument, PDFWorker, VerbosityLevel } from "pdfjs-dist/legacy/build/pdf.mjs";
import workerUrl from "pdfjs-dist/legacy/build/pdf.worker.min.mjs?url";
import { MOST_PIXELS } from "@/device/shared/pictures";
import { fetchFile } from "@/wire/fetchFile";

/** Character maps, the two fonts that no phone has, and the decoders of scanned pages. */
const RESOURCES = import.meta.glob<string>(
  [
    "/node_modules/pdfjs-dist/cmaps/*.bcmap",
    "/node_modules/pdfjs-dist/standard_fonts/Foxit{Symbol,Dingbats}.pfb",
    "/node_modules/pdfjs-dist/wasm/{jbig2,openjpeg}.wasm",
  ],
  { query: "?url&no-inline", import: "default", eager: true, exhaustive: true },
);

class OwnResources {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const url = Object.entries(RESOURCES).find(([path]) => path.endsWith(`/${filename}`))?.[1];
    const response = url ? await fetch(url) : undefined;
    if (!response?.ok) throw new Error(`There is no resource ${filename}`);
    return new Uint8Array(await response.arrayBuffer());
  }
}

/** The time that the worker has to give back its fonts and pictures. */
const GRACE_MS = 1000;

const TRIES = 2;

let isAtHand = false;

/** Whatever has been fetched once is kept for use without a connection. */
export async function keepAtHand(): Promise<void> {
  if (isAtHand) return;
  await fetchFile(workerUrl, TRIES);
  isAtHand = true;
}

interface Opening {
  /** Ends the worker, also one that a hostile file keeps busy. */
  signal: AbortSignal;
  /** Called again after each wrong password. */
  onPassword(tryPassword: (password: string) => void): void;
}

/** The document. Rejects for a damaged file. */
export async function openPdf(file: Blob, { signal, onPassword }: Opening) {
  const data = await file.arrayBuffer();
  try {
    // A worker waits for ever for a script that never comes.
    await keepAtHand();
  } catch {
    return "notLoaded";
  }
  signal.throwIfAborted();
  // Left to itself, the library would fall back on parsing in the page.
  const port = new Worker(workerUrl, { type: "module" });
  const verbosity = VerbosityLevel.ERRORS;
  const task = getDocument({
    data,
    worker: PDFWorker.create({ port, verbosity }),
    BinaryDataFactory: OwnResources,
    useWorkerFetch: false,
    maxImageSize: MOST_PIXELS,
    verbosity,
  });
  task.onPassword = onPassword;
  signal.addEventListener("abort", () => {
    const stop = () => port.terminate();
    task.destroy().then(stop, stop);
    setTimeout(stop, GRACE_MS);
  });
  return Promise.race([
    task.promise,
    new Promise<"notLoaded">((resolve) =>
      port.addEventListener("error", () => resolve("notLoaded")),
    ),
  ]);
}

/*
 * Connects the app with what lies outside it: links and files that come in, and pages, mails,
 * shares, copies and downloads that go out. The launch address is read once at creation, and later
 * launches are told to the listeners. Sharing tries the system's sheet first and falls back to the
 * clipboard for text or a download for a file. Whatever opens another page also starts a short
 * pause in which taps are dropped.
 */
import { nameOf } from "../../shared/files";
import { createInbox } from "../../shared/handedIn";
import { referralIn, requireWebAddress } from "../../shared/links";
import { createListeners } from "../../shared/listeners";
import type { Files, Links, SheetOutcome } from "../../types";
import { createShareTarget, wasShareLost } from "./shareTarget";

declare global {
  interface Window {
    launchQueue?: { setConsumer(consume: (launch: { targetURL?: string }) => void): void };
  }
}

/** A download gives no word when it has read its file. */
const DOWNLOAD_GRACE_MS = 60_000;
const ANY_BYTES = "application/octet-stream";

/**
 * The bare start page is no link: "/?a=1" and "/#a" count, "/" doesn't.
 */
function asLink(address: string): string | undefined {
  const { search, hash } = new URL(address);
  return (search || hash) && !wasShareLost(address) ? address : undefined;
}

const REFUSALS: Record<string, SheetOutcome> = { AbortError: "cancelled", NotAllowedError: "late" };

async function unlessRefused<const Done>(
  done: Done,
  work: Promise<void>,
): Promise<Done | SheetOutcome> {
  try {
    await work;
    return done;
  } catch (error) {
    // Only the two listed refusals become an outcome; any other error is passed on to the caller.
    const refusal = error instanceof DOMException && REFUSALS[error.name];
    if (refusal) return refusal;
    throw error;
  }
}

const throughSheet = (content: ShareData) => unlessRefused("shared", navigator.share(content));

/** Safari lets only the tap itself write, and waits for what it was promised. */
async function copy(text: string | Promise<string>): Promise<void> {
  if (typeof text === "string" || !("ClipboardItem" in globalThis)) {
    return navigator.clipboard.writeText(await text);
  }
  // The promise goes into the item unawaited, so that the write begins within the tap.
  const content = text.then((known) => new Blob([known], { type: "text/plain" }));
  await navigator.clipboard.write([new ClipboardItem({ "text/plain": content })]);
}

function download(file: File): void {
  const href = URL.createObjectURL(file);
  Object.assign(document.createElement("a"), { href, download: file.name }).click();
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_GRACE_MS);
}

/** The page stays in view until the other one is there, and a hasty hand taps on. */
const HASTY_MS = 400;

/** What opens outside the app opens once, and nothing else with it. The result notes that something does. */
function ignoreHastyTaps(): () => void {
  // Until something has been opened, the difference is infinite and every tap passes.
  let leftAt = -Infinity;
  const leave = () => {
    leftAt = performance.now();
  };
  // Both times count from the page's start: after leaving at 1000, a tap at 1300 is dropped and
  // one at 1400 passes.
  const ignore = (event: Event) => {
    if (event.timeStamp - leftAt >= HASTY_MS) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  // Capturing on the window puts this ahead of the app's own click handlers.
  addEventListener("click", ignore, { capture: true });
  // This one runs as the click bubbles up, when a handler may already have cancelled the link;
  // then nothing opens and no pause begins.
  addEventListener("click", ({ target, defaultPrevented }) => {
    if (!defaultPrevented && target instanceof Element && target.closest("a[href]")) leave();
  });
  return leave;
}

function listenForDrops(receive: (files: File[]) => void): void {
  const carriesFiles = (event: DragEvent) => event.dataTransfer?.types.includes("Files");
  // Without cancelling the dragover, the browser would never offer the drop to the page.
  addEventListener("dragover", (event) => carriesFiles(event) && event.preventDefault());
  addEventListener("drop", (event) => {
    if (event.defaultPrevented || !carriesFiles(event)) return;
    event.preventDefault();
    receive([...(event.dataTransfer?.files ?? [])]);
  });
}

export function createLinks(files: Files): Links {
  const launchUrl = asLink(location.href);
  const urls = createListeners<string>();
  const { receive, ...inbox } = createInbox(createShareTarget(location.href));
  listenForDrops(receive);
  const leave = ignoreHastyTaps();

  // The launch that opened this page comes through the queue as well.
  let alreadyKnown = launchUrl;
  // The launch address is skipped once only, so the same link followed again later is told.
  window.launchQueue?.setConsumer(({ targetURL }) => {
    if (targetURL && targetURL !== alreadyKnown && asLink(targetURL)) urls.tell(targetURL);
    alreadyKnown = undefined;
  });

  const fileAt = async (path: string, type: string, name = nameOf(path)) =>
    new File([await files.read(path)], name, { type });

  return {
    ...inbox,
    getInitialURL() {
      // Left in the address bar, the link would be followed again at every reload.
      history.replaceState(history.state, "", location.pathname);
      return launchUrl;
    },
    onURL: urls.add,
    getPlayStoreReferral: () => referralIn(launchUrl),
    openURL(url) {
      window.open(requireWebAddress(url), "_blank", "noopener,noreferrer");
      leave();
    },
    writeMail(address) {
      location.assign(`mailto:${address}`);
      leave();
    },
    // Where the sheet can't take the content, text and address are joined by a space, without the
    // one that is missing, and copied.
    async share(content) {
      if (navigator.canShare?.(content)) return throughSheet(content);
      return unlessRefused("copied", copy([content.text, content.url].filter(Boolean).join(" ")));
    },
    async shareFile(file, text) {
      const content = { files: [file], ...(text && { text }) };
      if (navigator.canShare?.(content)) return throughSheet(content);
      download(file);
      return "saved";
    },
    setClipboard: copy,
    getClipboard: () => navigator.clipboard.readText(),
    saveImageToGallery: async (picture, mimeType) =>
      download(typeof picture === "string" ? await fileAt(picture, mimeType) : picture),
    saveFileToDownloads: async (path, name) => download(await fileAt(path, ANY_BYTES, name)),
  };
}

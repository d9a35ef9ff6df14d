import { nameOf } from "../../shared/files";
import { createInbox } from "../../shared/handedIn";
import { referralIn, requireWebAddress } from "../../shared/links";
import { createListeners } from "../../shared/listeners";
import type { Files, Links } from "../../types";
import { createShareTarget, wasShareLost } from "./shareTarget";

declare global {
  interface Window {
    launchQueue?: { setConsumer(consume: (launch: { targetURL?: string }) => void): void };
  }
}

/** A download gives no word when it has read its file. */
const DOWNLOAD_GRACE_MS = 60_000;
const ANY_BYTES = "application/octet-stream";

function asLink(address: string): string | undefined {
  const { search, hash } = new URL(address);
  return (search || hash) && !wasShareLost(address) ? address : undefined;
}

async function throughSheet(content: ShareData): Promise<"shared" | "cancelled"> {
  try {
    await navigator.share(content);
    return "shared";
  } catch (error) {
    if (error instanceof DOMException && error.name === "AbortError") return "cancelled";
    throw error;
  }
}

function download(file: File): void {
  const href = URL.createObjectURL(file);
  Object.assign(document.createElement("a"), { href, download: file.name }).click();
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_GRACE_MS);
}

function listenForDrops(receive: (files: File[]) => void): void {
  const carriesFiles = (event: DragEvent) => event.dataTransfer?.types.includes("Files");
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

  // The launch that opened this page comes through the queue as well.
  let alreadyKnown = launchUrl;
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
    openURL: (url) => void window.open(requireWebAddress(url), "_blank", "noopener,noreferrer"),
    async share(content) {
      if (navigator.canShare?.(content)) return throughSheet(content);
      await navigator.clipboard.writeText([content.text, content.url].filter(Boolean).join(" "));
      return "copied";
    },
    async shareFile(path, mimeType) {
      const file = await fileAt(path, mimeType);
      if (navigator.canShare?.({ files: [file] })) return throughSheet({ files: [file] });
      download(file);
      return "saved";
    },
    setClipboard: (text) => navigator.clipboard.writeText(text),
    getClipboard: () => navigator.clipboard.readText(),
    saveImageToGallery: async (path, mimeType) => download(await fileAt(path, mimeType)),
    saveFileToDownloads: async (path, name) => download(await fileAt(path, ANY_BYTES, name)),
  };
}

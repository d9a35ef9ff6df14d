/*
 * Gives the app files through the browser's file chooser and reads back what it stores. `attach`
 * leads to `pick`, which answers the chooser, and `sendFrom` then confirms the preview. `mediaIn`
 * looks from inside the page into the origin's private file system and hands the bytes to the
 * test.
 */
import { fileURLToPath } from "node:url";
import type { FileChooser } from "playwright-core";
import type { Phone } from "../harness/phone";

type Picked = Parameters<FileChooser["setFiles"]>[0];

export const fixture = (name: string) =>
  fileURLToPath(new URL(`../fixtures/${name}`, import.meta.url));

/** Answers the picker that `open` opens. */
export async function pick(phone: Phone, open: () => Promise<void>, files: Picked) {
  // The wait has to begin before `open` runs, or a chooser that opens at once would be missed.
  const [picker] = await Promise.all([phone.page.waitForEvent("filechooser"), open()]);
  await picker.setFiles(files);
}

/** In the open chat, through the attachment sheet. */
export async function attach(phone: Phone, entry: string, files: Picked): Promise<void> {
  await phone.tap("Attach");
  await pick(phone, () => phone.page.getByText(entry, { exact: true }).click(), files);
}

/** Presses "Send" in the preview of picked files. */
export async function sendFrom(phone: Phone, modal: string): Promise<void> {
  const preview = phone.page.getByTestId(`modal_${modal}`);
  await preview.getByRole("button", { name: "Send", exact: true }).click();
  await preview.waitFor({ state: "detached" });
}

/** The photos and videos in one of the app's folders, oldest first. */
export async function mediaIn(phone: Phone, path: string): Promise<Buffer[]> {
  // `path` begins with a slash: "/a/b" gives the steps "files", "a" and "b".
  const addresses = await phone.page.evaluate(async (steps) => {
    let folder = await navigator.storage.getDirectory();
    for (const step of steps) folder = await folder.getDirectoryHandle(step, { create: true });
    const files: File[] = [];
    for await (const entry of folder.values()) {
      const isMedia = /\.(jpg|mp4)$/.test(entry.name);
      if (isMedia && entry instanceof FileSystemFileHandle) files.push(await entry.getFile());
    }
    const encoded = (file: File) =>
      new Promise<string>((resolve) => {
        const reader = new FileReader();
        // Only serialisable values leave the page, hence data URLs. A failed read ends here too,
        // as "null", which has no comma and becomes an empty buffer below.
        reader.onloadend = () => resolve(String(reader.result));
        reader.readAsDataURL(file);
      });
    return Promise.all(files.sort((a, b) => a.lastModified - b.lastModified).map(encoded));
  }, `files${path}`.split("/"));
  return addresses.map((address) => Buffer.from(address.split(",")[1] ?? "", "base64"));
}

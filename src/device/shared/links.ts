import { FileTooLargeError } from "../errors";
import type { Files, Links, SharedFile } from "../types";
import { createListeners } from "./listeners";

const SHARED_LIMIT_MB = 50;

/** Links come from other people, and "javascript:" would run with the app's own rights. */
export function requireWebAddress(url: string): string {
  const { protocol, href } = new URL(url);
  if (protocol !== "https:" && protocol !== "http:") throw new Error("Not a web address.");
  return href;
}

export function referralIn(url: string | undefined): string | undefined {
  return (url && new URL(url).searchParams.get("ref")) || undefined;
}

/** A name of our own for a file from outside; only a plain extension is taken over. */
export function freshName(foreignName: string): string {
  return crypto.randomUUID() + (/\.\w{1,10}$/.exec(foreignName)?.[0].toLowerCase() ?? "");
}

function kindOf({ type }: File): SharedFile["fileType"] {
  if (type.startsWith("image/")) return "image";
  return type.startsWith("video/") ? "video" : "document";
}

interface Inbox extends Pick<Links, "onReceivingIntent" | "onSharedIn"> {
  receive(shared: readonly File[]): void;
}

/** Holds files that were shared in until the app is ready to take them. */
export function createInbox(files: Files): Inbox {
  const arrivals = createListeners();
  let waiting: readonly File[] = [];
  return {
    receive(shared) {
      waiting = shared;
      arrivals.tell();
    },
    onSharedIn: arrivals.add,
    async onReceivingIntent(folder) {
      const shared = waiting;
      waiting = [];
      if (shared.some(({ size }) => size > SHARED_LIMIT_MB * 1024 * 1024)) {
        throw new FileTooLargeError(SHARED_LIMIT_MB);
      }
      return Promise.all(
        shared.map(async (file) => {
          const filePath = `${folder.replace(/\/$/, "")}/${freshName(file.name)}`;
          await files.write(filePath, file);
          return { filePath, fileName: file.name, fileType: kindOf(file) };
        }),
      );
    },
  };
}

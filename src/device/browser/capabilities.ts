/** Each name completes the sentence "It needs …". */
const NEEDS: Record<string, () => unknown> = {
  // The first came to iPhones along with patterns that look behind. An older one can't read a script with
  // such a pattern, so this one may hold none, and a minifier would make one of a direct question.
  "a browser from 2024 or later (on an iPhone, iOS 16.4)": () =>
    "CompressionStream" in globalThis && "toSorted" in Array.prototype && "Segmenter" in Intl,
  WebAssembly: () => globalThis.WebAssembly,
  "web workers": () => globalThis.Worker,
  "built-in encryption (WebCrypto)": () => globalThis.crypto?.subtle,
  "storage for settings (IndexedDB)": () => "indexedDB" in globalThis,
  "private file storage": () => navigator.storage?.getDirectory,
  "locks between tabs (Web Locks)": () => navigator.locks,
};

export function missingCapabilities(): string[] {
  // Without it the browser hides most of the rest, and naming those would mislead.
  if (!globalThis.isSecureContext) return ["a secure connection (HTTPS)"];
  return Object.entries(NEEDS).flatMap(([name, find]) => (find() ? [] : [name]));
}

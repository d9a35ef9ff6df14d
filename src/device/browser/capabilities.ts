/** Each name completes the sentence "It needs …". */
const NEEDS: Record<string, () => unknown> = {
  // The first of these came to iPhones along with regular expressions that look behind. An older
  // iPhone can't even read a script with such an expression, so this file may hold none, and a
  // minifier would make one of a direct test.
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
  // Without HTTPS the browser hides most of the rest, and naming those would mislead.
  if (!globalThis.isSecureContext) return ["a secure connection (HTTPS)"];
  return Object.entries(NEEDS).flatMap(([name, find]) => (find() ? [] : [name]));
}

/** Each name completes the sentence "This browser lacks …". */
const NEEDS: Record<string, () => unknown> = {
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

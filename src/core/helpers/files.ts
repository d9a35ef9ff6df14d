/** The file ending with its dot; the empty text for a name that has none. */
export function getFileExtension(nameOrAddress: string): string {
  const name = nameOrAddress.slice(nameOrAddress.lastIndexOf("/") + 1);
  const dot = name.lastIndexOf(".");
  return dot < 0 ? "" : name.slice(dot);
}

export const MEGABYTE = 1024 * 1024;

/** With two decimals. */
export const inMegabytes = (bytes: number): string => (bytes / MEGABYTE).toFixed(2);

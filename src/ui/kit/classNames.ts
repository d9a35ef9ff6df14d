declare module "react" {
  interface CSSProperties {
    [customProperty: `--${string}`]: string | number | undefined;
  }
}

export function classNames(...names: (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(" ");
}

/** A length for a custom property; `undefined` leaves the inherited or default one in force. */
export function px(length: number | undefined): string | undefined {
  return length === undefined ? undefined : `${length}px`;
}

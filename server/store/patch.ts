export type Patch<Record> = { [Field in keyof Record]?: Record[Field] | undefined };

/** `record` with those fields of `patch` that hold a value. */
export function patched<Record extends object>(record: Record, patch: Patch<Record>): Record {
  const given = Object.entries(patch).filter(([, value]) => value !== undefined);
  return { ...record, ...Object.fromEntries(given) };
}

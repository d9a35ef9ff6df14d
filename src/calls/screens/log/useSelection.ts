import { useState } from "react";
import type { CallLogRecord } from "@/wire/records/callLog";

export type Selected = ReadonlyMap<string, CallLogRecord>;

/** Which calls are chosen, by the id of their row. Undefined outside the edit mode. */
export function useSelection() {
  const [selected, setSelected] = useState<Selected>();
  /**
   * All calls were asked for, which includes those too old for the list. Calls that were picked one
   * by one are only these.
   */
  const [isWhole, setWhole] = useState(false);

  /** Taking out the last one ends the edit mode. */
  function toggle(call: CallLogRecord): void {
    setWhole(false);
    setSelected((current) => {
      const next = new Map(current);
      if (!next.delete(call.logId)) next.set(call.logId, call);
      return next.size > 0 ? next : undefined;
    });
  }

  function select(calls: readonly CallLogRecord[], areAll = false): void {
    setWhole(areAll);
    setSelected(new Map(calls.map((call) => [call.logId, call])));
  }

  return { selected, isWhole, toggle, select, end: () => setSelected(undefined) };
}

import { useState } from "react";
import type { CallLogRecord } from "@/wire/records/callLog";

type Selected = ReadonlyMap<string, CallLogRecord>;

/** Which calls are chosen, by the id of their row. Undefined outside the edit mode. */
export function useSelection() {
  const [selected, setSelected] = useState<Selected>();

  /** Taking out the last one ends the edit mode. */
  function toggle(call: CallLogRecord): void {
    setSelected((current) => {
      const next = new Map(current);
      if (!next.delete(call.logId)) next.set(call.logId, call);
      return next.size > 0 ? next : undefined;
    });
  }

  return {
    selected,
    toggle,
    end: () => setSelected(undefined),
    select: (calls: readonly CallLogRecord[]) =>
      setSelected(new Map(calls.map((call) => [call.logId, call]))),
  };
}

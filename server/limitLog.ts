import { LIMITS, type LimitName, variableOf } from "./limits";
import type { Settings } from "./settings";
import { MINUTE } from "./time";

const WHO = { address: "A network address", server: "Everybody" };

/**
 * Tells the operator which limit turns people away, once a minute for each. Whose address it is stays out of the
 * log. What one account runs into is its own affair.
 */
export function createLimitLog({ log }: Pick<Settings, "log">) {
  const toldAt = new Map<LimitName, number>();
  return (name: LimitName, most: number): void => {
    const { per } = LIMITS[name];
    if (per !== "address" && per !== "server") return;
    if (Math.abs(Date.now() - (toldAt.get(name) ?? 0)) < MINUTE) return;
    toldAt.set(name, Date.now());
    log(`${WHO[per]} is turned away by ${variableOf(name)}, which is ${most}.`);
  };
}

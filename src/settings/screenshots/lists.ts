/** Lists of user numbers in the order of choosing. */
import type { SsBlockGlobalSetting } from "@/db/screenshots/policy";

type Numbers = readonly string[];

export function toggled(chosen: Numbers, number: string): Numbers {
  return chosen.includes(number) ? chosen.filter((one) => one !== number) : [...chosen, number];
}

/** Takes all of `shown` off when each of them is chosen, and else adds the others. */
export function toggledAll(chosen: Numbers, shown: Numbers): Numbers {
  const missing = shown.filter((number) => !chosen.includes(number));
  if (missing.length > 0) return [...chosen, ...missing];
  return chosen.filter((number) => !shown.includes(number));
}

function holdSame(one: Numbers, other: Numbers): boolean {
  return one.length === other.length && one.every((number) => other.includes(number));
}

export function isSamePolicy(one: SsBlockGlobalSetting, other: SsBlockGlobalSetting): boolean {
  return (
    one.mode === other.mode &&
    holdSame(one.excludedNumbers, other.excludedNumbers) &&
    holdSame(one.specificNumbers, other.specificNumbers)
  );
}

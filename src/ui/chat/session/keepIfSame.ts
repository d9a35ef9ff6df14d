/** `next`, unless it says the same as `held`: whoever draws that needn't draw it again. */
export function keepIfSame<Value>(held: Value | undefined, next: Value): Value {
  return held !== undefined && JSON.stringify(held) === JSON.stringify(next) ? held : next;
}

/** `next`, unless it says the same as `held`: then nothing has to be drawn again. */
export function keepIfSame<Value>(held: Value | undefined, next: Value): Value {
  return held !== undefined && JSON.stringify(held) === JSON.stringify(next) ? held : next;
}

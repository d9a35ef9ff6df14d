declare const answer: unique symbol;

/**
 * A value as the server has answered it. It may be outdated by now, so no record takes it in but
 * through whoever knows when it was asked for.
 */
export type Answered<Value> = Value & { readonly [answer]: true };

/** Any value but an answer. */
export type Settled<Value> = Value & { readonly [answer]?: never };

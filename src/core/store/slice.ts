import type { Reducer, UnknownAction } from "@reduxjs/toolkit";

// The slices hold records that their owners go on changing, such as friends and media streams.
// The toolkit's own reducers would freeze those, so these are plain functions.

interface Rule<State> {
  type: string;
  apply(state: State, action: UnknownAction): State;
}

interface Creator<Payload> {
  type: string;
  match(action: unknown): action is { type: string; payload: Payload };
}

/** What an action does to a slice. `next` returns a new value, or the old one for no change. */
export function on<State, Payload>(
  creator: Creator<Payload>,
  next: (state: State, payload: Payload) => NoInfer<State>,
): Rule<State> {
  return {
    type: creator.type,
    apply: (state, action) => (creator.match(action) ? next(state, action.payload) : state),
  };
}

export function slice<State>(
  initial: State,
  rules: readonly Rule<NoInfer<State>>[],
): Reducer<State> {
  const byType = new Map(rules.map((rule) => [rule.type, rule]));
  return (state = initial, action) => {
    const rule = byType.get(action.type);
    return rule ? rule.apply(state, action) : state;
  };
}

/** A slice that simply becomes the payload of one action. */
export function valueSlice<State>(
  creator: Creator<State>,
  initial: NoInfer<State>,
): Reducer<State> {
  return slice<State>(initial, [on(creator, (_, payload) => payload)]);
}

import * as z from "zod/mini";
import { textFrom, userNumberFrom } from "../fields";
import { unwrapJson } from "../json";
import { isUserNumber } from "../numbers";

const textOrNumber = z.union([z.string(), z.number()]);

/** Ids and times are text, also when they travelled as numbers. */
export const idShape = z.pipe(
  z.pipe(
    textOrNumber,
    z.transform((id) => String(id)),
  ),
  z.string().check(z.minLength(1)),
);

export const userNumberShape = z.pipe(
  z.pipe(
    textOrNumber,
    z.transform((number) => userNumberFrom(number)),
  ),
  z.string().check(z.refine(isUserNumber)),
);

export type NamedMessage = readonly [author: string, created: string];

/** An erasing device names its newest messages: since the first of these, it had no other. Without names, no moment. */
export const firstNamed = (had: readonly NamedMessage[]): number =>
  Math.min(...had.map(([, created]) => Number(created)));

/** The server passes on a list in a group's message as its JSON text. */
export const namedMessagesShape = z.pipe(
  z.pipe(z.unknown(), z.transform(unwrapJson)),
  z.array(z.tuple([userNumberShape, idShape])),
);

/** Empty when missing; a list or map as its JSON text. */
export const textShape = z.pipe(z.optional(z.unknown()), z.transform(textFrom));

/** `value` in the given shape, or null when it doesn't fit. */
export function checked<Shape extends z.ZodMiniType>(
  shape: Shape,
  value: unknown,
): z.output<Shape> | null {
  const result = shape.safeParse(value);
  return result.success ? result.data : null;
}

/** Makes up input that a schema accepts, and spoils it one place at a time. */
import { z } from "zod";
import { isRecord } from "@/wire/json";

/** Values to try for a field of this name, the best first. */
export type Suggest = (name: string) => unknown[];

function samplesOfObject({ shape }: z.ZodObject, suggest: Suggest): unknown[] {
  const fields = Object.entries(shape).map(([name, field]) => {
    return { name, values: samplesOf(field, suggest, name) };
  });
  const first = Object.fromEntries(fields.map(({ name, values }) => [name, values[0]]));
  const others = fields.flatMap(({ name, values }) =>
    values.slice(1).map((value) => ({ ...first, [name]: value })),
  );
  return [first, ...others];
}

/** One for each alternative that the schema names: every member of a union, every literal. */
export function samplesOf(schema: z.core.$ZodType, suggest: Suggest, name = ""): unknown[] {
  if (schema instanceof z.ZodTransform) return [];
  const fits = (value: unknown) => z.safeParse(schema, value).success;
  const inside = (inner: z.core.$ZodType) => samplesOf(inner, suggest, name);

  function fromParts(): unknown[] {
    if (schema instanceof z.ZodObject) return samplesOfObject(schema, suggest);
    if (schema instanceof z.ZodUnion) return schema.options.flatMap(inside);
    if (schema instanceof z.ZodLiteral) return [...schema.values];
    if (schema instanceof z.ZodEnum) return schema.options;
    if (schema instanceof z.ZodArray) return inside(schema.element).map((item) => [item]);
    if (schema instanceof z.ZodPipe) {
      const [asSent, asRead] = [inside(schema.in).filter(fits), inside(schema.out).filter(fits)];
      return asSent.length > 0 ? asSent : asRead;
    }
    const { def } = schema._zod;
    return "innerType" in def && def.innerType instanceof z.ZodType ? inside(def.innerType) : [];
  }

  const built = fromParts().filter(fits);
  return built.length > 0 ? built : suggest(name).filter(fits).slice(0, 1);
}

export type Place = string[];

/**
 * The places to spoil: the whole value, every field and item at any depth, and in each record a
 * field that nobody expects.
 */
export function placesIn(value: unknown): Place[] {
  if (!isRecord(value) && !Array.isArray(value)) return [[]];
  const parts = Object.entries(isRecord(value) ? { ...value, unexpected: 1 } : value);
  return [[], ...parts.flatMap(([key, part]) => placesIn(part).map((rest) => [key, ...rest]))];
}

/** JSON text of `value` with `json` at `place`. As text, since not all of it could be stringified. */
export function spoil(value: unknown, place: Place, json: string): string {
  const mark = "<spoilt>";
  function marked(part: unknown, [key, ...rest]: Place): unknown {
    if (key === undefined) return mark;
    if (Array.isArray(part)) return part.with(Number(key), marked(part[Number(key)], rest));
    return isRecord(part) ? { ...part, [key]: marked(part[key], rest) } : part;
  }
  return JSON.stringify(marked(value, place)).replace(`"${mark}"`, () => json);
}

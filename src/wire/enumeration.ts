/** A set of constants whose values are their own names. */
export function enumeration<const Name extends string>(
  ...names: Name[]
): { readonly [Member in Name]: Member } {
  return Object.fromEntries(names.map((name) => [name, name])) as { [Member in Name]: Member };
}

export type ValueOf<Enumeration> = Enumeration[keyof Enumeration];

export function isMemberOf<Enumeration extends object>(
  members: Enumeration,
  value: unknown,
): value is ValueOf<Enumeration> {
  return Object.values(members).includes(value);
}

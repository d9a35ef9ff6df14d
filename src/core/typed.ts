declare const hand: unique symbol;

/**
 * What a person has just typed into a pad or a field. Chats open, and wrong guesses are forgiven, for
 * nothing else: what the phone has stored proves that it is the phone, not who holds it.
 */
export type Typed = string & { readonly [hand]: true };

/** Only for the pad or field itself, as the entry leaves it. */
export const typed = (entry: string): Typed => entry as Typed;

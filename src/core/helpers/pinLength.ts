/**
 * Reduces an untyped value to a PIN length: what converts to 6 gives 6, anything else, such as
 * undefined, gives 4.
 */
export type PinLength = 4 | 6;

export const pinLengthFrom = (digits: unknown): PinLength => (Number(digits) === 6 ? 6 : 4);

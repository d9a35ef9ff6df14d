import { createHash } from "@/wire/digest";

/** How a new PIN travels: JSON text of the digests of its digits, forwards and backwards. */
export async function createPinPair(digits: string): Promise<string> {
  const reversed = [...digits].reverse().join("");
  return JSON.stringify({ PIN: await createHash(digits), RPIN: await createHash(reversed) });
}

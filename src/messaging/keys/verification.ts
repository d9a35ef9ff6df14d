import { dbService } from "@/db";
import { cryptoService } from "@/transport";
import { ExpectedError } from "@/wire/expected";

const SHOWN_DIGITS = 60;

export interface SharedKeyDisplay {
  /** Hex text, for the QR code. */
  keyInOriginalForm: string;
  keyInDecimal: string;
}

/** What two people compare is a digest: whoever sees or overhears it learns nothing of their key. */
async function fingerprintOf(userNumber: string): Promise<string> {
  const secretKey = (await dbService.getFriendByNumber(userNumber))?.secretKey;
  if (!secretKey) throw new ExpectedError("No key is agreed with this person");
  return cryptoService.createHash(`verification_${secretKey}`);
}

export async function getAndFormatSharedKeyByNumber(userNumber: string): Promise<SharedKeyDisplay> {
  const fingerprint = await fingerprintOf(userNumber);
  const digits = BigInt(`0x${fingerprint}`).toString().slice(0, SHOWN_DIGITS);
  return { keyInOriginalForm: fingerprint, keyInDecimal: digits.replace(/\B(?=(\d{5})+$)/g, " ") };
}

/** Rejects unless `scanned` is the code that this friend's phone shows for me. */
export async function verifyFriendsSharedKey(userNumber: string, scanned: string): Promise<void> {
  const fingerprint = cryptoService.bytesToHex(scanned);
  if (!fingerprint || fingerprint !== (await fingerprintOf(userNumber))) {
    throw new ExpectedError("The scanned code doesn't match this chat's key");
  }
}

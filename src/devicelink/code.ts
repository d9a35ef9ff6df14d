import { fromHex, toBase64 } from "@/wire/bytes";

/**
 * What the new device shows, and the phone reads: the id of its socket, and the print of the
 * certificate that it will prove itself by. The code passes by the server, so the server can't put
 * itself between the two. A code without a print is taken as it is.
 */
export interface LinkCode {
  socketId: string;
  print: string;
}

const printOf = (fingerprint: string) =>
  toBase64(fromHex(fingerprint.replaceAll(":", "").toLowerCase()));

export const codeFrom = (socketId: string, fingerprint: string) =>
  `${socketId}.${printOf(fingerprint)}`;

/** The print stands last. The id before it is the server's choice, and could hold another. */
export function readCode(text: string): LinkCode {
  const [, socketId = text, print = ""] = /^(.*)\.(.*)$/s.exec(text) ?? [];
  return { socketId, print };
}

/** Whether `sdp` names the certificate of the scanned code, and no other. */
export function isProvenBy(sdp: string, { print }: LinkCode): boolean {
  if (!print) return true;
  const named = [...sdp.matchAll(/^a=fingerprint:\s*(\S+)\s+(\S+)/gim)];
  return (
    named.length > 0 &&
    named.every(([, algorithm = "", value = ""]) => {
      return algorithm.toLowerCase() === "sha-256" && printOf(value) === print;
    })
  );
}

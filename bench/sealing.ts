import { createCiphers } from "@/device/shared/ciphers";

export interface Sender {
  userNumber: string;
  secretKey: string;
}

export interface Sealed extends Sender {
  created: string;
  content: string;
}

const TEXT = "Are we still on for tomorrow? I can be there a little after seven.";

const ciphers = createCiphers();
/** The clock of the texts: each takes one millisecond of the last hour. */
let clock = Date.now() - 60 * 60 * 1000;

/** So many texts, by each of the senders in turn. */
export function sealTexts(senders: readonly Sender[], count: number): Promise<Sealed[]> {
  const seal = async (sender: Sender) => {
    const created = String(clock++);
    const { data: content } = await ciphers.encryptText(sender.secretKey, TEXT);
    return { ...sender, created, content };
  };
  const turns = Array.from({ length: Math.ceil(count / senders.length) }, () => senders);
  return Promise.all(turns.flat().slice(0, count).map(seal));
}

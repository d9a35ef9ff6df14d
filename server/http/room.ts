import type { Context } from "../context";
import type { LimitName } from "../limits";
import { refuse } from "../refusal";
import { LEAST_SIZE } from "../store/storageUse";

/** On a full disk not even a deletion can be written down, and nothing would ever make room. */
export const LEFT_TO_DATABASE = 256 * 1024 * 1024;

interface Shelf {
  ofAccount: LimitName;
  inAll: LimitName;
  bytesOf(account: string): number;
  bytesInAll(): number;
}

interface Upload {
  account: string;
  address: string;
  /** What may arrive at most. */
  size: number;
  /** What this will take the place of. */
  replaced?: number;
}

interface UnderWay {
  account: string;
  size: number;
  /** What has arrived beyond what it will take the place of. */
  added: number;
}

type Bytes = AsyncIterable<Uint8Array>;

const sumOf = (sizes: readonly number[]) => sizes.reduce((sum, size) => sum + size, 0);

/**
 * An account's room is set aside before a byte is read, so that uploads sent together can't all fit.
 * The room that all share is taken by what has arrived: a few who announce much and send slowly
 * would otherwise keep everybody out.
 */
export function createRoom({ limiter, store }: Pick<Context, "limiter" | "store">, shelf: Shelf) {
  const underWay = new Set<UnderWay>();
  /** How much is stored is read as an upload begins: reading it for every piece would take too long. */
  let stored = 0;

  function setAside(account: string): number {
    const own = [...underWay].filter((upload) => upload.account === account);
    return sumOf(own.map(({ size }) => size));
  }
  const usedInAll = () => stored + sumOf([...underWay].map(({ added }) => Math.max(0, added)));

  /** Reads what no longer fits to its end too: most senders listen only then. */
  async function* whileItFits(content: Bytes, upload: UnderWay): Bytes {
    let total = 0;
    let isDiskFull = false;
    const isFull = () => isDiskFull || total > limiter.most(shelf.inAll);
    for await (const chunk of content) {
      if (isFull()) continue;
      upload.added += chunk.length;
      total = usedInAll();
      isDiskFull = store.bytesFree() < LEFT_TO_DATABASE;
      // An upload that is too large makes way at once, or others that still fit would be refused too.
      if (isFull()) underWay.delete(upload);
      else yield chunk;
    }
    if (isDiskFull) refuse("storage_full");
    limiter.hold(shelf.inAll, total);
  }

  /** `receive` takes the bytes through `fitting`, and says how many have come in the end. */
  return async <Received extends { size: number }>(
    { account, address, size: announced, replaced = 0 }: Upload,
    receive: (fitting: (content: Bytes) => Bytes) => Promise<Received>,
  ): Promise<Received> => {
    const size = Math.max(LEAST_SIZE, announced);
    const needed = size - replaced;
    limiter.hold(shelf.ofAccount, shelf.bytesOf(account) + setAside(account) + needed);
    stored = shelf.bytesInAll();
    limiter.hold(shelf.inAll, usedInAll() + needed);
    const giveBack = limiter.spend("uploadedBytesByAddress", address, size);
    const upload = { account, size, added: -replaced };
    underWay.add(upload);
    try {
      const received = await receive((content) => whileItFits(content, upload));
      const kept = Math.max(LEAST_SIZE, received.size);
      limiter.count("uploadedBytesByAddress", address, kept);
      stored += kept - replaced;
      return received;
    } finally {
      giveBack();
      underWay.delete(upload);
    }
  };
}

import type { Context } from "../context";
import { isDiskFull } from "../disk";
import type { LimitName } from "../limits";
import { refuse } from "../refusal";
import { networkOf } from "../security/address";
import { LEAST_SIZE } from "../store/storageUse";
import { createTally } from "../tally";

/** Once no more than this part of the space is left, whoever has much there makes way for the others. */
const LAST = 1 / 5;
/**
 * Whoever has no more than this part of what an account may have is no burden to his network: hundreds who fill its share, or
 * somebody who comes there with all that he has stored elsewhere, mustn't keep their neighbours from sending a picture.
 */
const LITTLE = 1 / 128;
/** By no more than this part, something may be larger than what it takes the place of. Then nobody has too much for it. */
const GROWTH = 1 / 8;

interface Shelf {
  ofAccount: LimitName;
  inAll: LimitName;
  bytesOf(account: string): number;
  bytesFrom(network: string, account: string): number;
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
  /** What its account has with it, as a part of what one may have. */
  part: number;
  network: string;
  size: number;
  /** What has arrived beyond what it will take the place of. */
  added: number;
}

type Bytes = AsyncIterable<Uint8Array>;

/** In place of a network's name. */
const ALL = "";

/**
 * An account's space is set aside before a byte is read, so that uploads sent together can't all fit.
 * The space that all share is taken by what has arrived: a few who announce much and send slowly
 * would otherwise keep everybody out.
 */
export function createSpace({ limiter, store }: Pick<Context, "limiter" | "store">, shelf: Shelf) {
  const underWay = new Set<UnderWay>();
  // Sums, since each of thousands brings its bytes in small pieces.
  const setAside = createTally();
  const arrived = createTally();
  const uploadsFrom = createTally();
  /**
   * How much is stored, by network and in all. It is read as an upload begins: reading it for every piece would
   * take too long.
   */
  const stored = new Map<string, number>();

  const usedBy = (network: string) => (stored.get(network) ?? 0) + arrived.of(network);

  function add(upload: UnderWay, bytes: number): void {
    const before = Math.max(0, upload.added);
    upload.added += bytes;
    const change = Math.max(0, upload.added) - before;
    for (const name of [upload.network, ALL]) arrived.add(name, change);
  }

  function begin(upload: UnderWay): void {
    underWay.add(upload);
    setAside.add(upload.account, upload.size);
    uploadsFrom.add(upload.network, 1);
  }

  function end(upload: UnderWay): void {
    if (!underWay.delete(upload)) return;
    setAside.add(upload.account, -upload.size);
    uploadsFrom.add(upload.network, -1);
    add(upload, -Math.max(0, upload.added));
  }

  /**
   * How much of the space is taken, and the part that the network has of what one may have. Where that is all, as in a school,
   * no network has to make way.
   */
  function spaceWith(network: string, more = 0) {
    const percent = (100 * (usedBy(network) + more)) / limiter.most(shelf.inAll);
    const most = limiter.most("storedPercentByAddress");
    return { inAll: usedBy(ALL) + more, ofNetwork: most < 100 ? percent / most : 0 };
  }
  type Use = ReturnType<typeof spaceWith>;

  /**
   * How much of his share anybody may still have, and any network of its own. It shrinks faster than what is left: thousands
   * who take what they may, one after the other, still leave something to the next.
   */
  function shareLeft(inAll: number): number {
    const left = 1 - inAll / limiter.most(shelf.inAll);
    return Math.min(1, Math.max(0, left) / LAST) ** 2;
  }
  const burdenOf = ({ ofNetwork }: Use, part: number) =>
    Math.max(part, Math.min(part / LITTLE, ofNetwork));
  const isTooMuch = (use: Use, part: number) =>
    use.inAll > limiter.most(shelf.inAll) || burdenOf(use, part) > shareLeft(use.inAll);
  function hold(use: Use, part: number): void {
    if (!isTooMuch(use, part)) return;
    limiter.tell(burdenOf(use, part) > 1 ? "storedPercentByAddress" : shelf.inAll);
    refuse("storage_full");
  }

  /** Reads what no longer fits to its end too: most senders listen only then. */
  async function* whileItFits(content: Bytes, upload: UnderWay): Bytes {
    let use = spaceWith(upload.network);
    let hasNoSpace = isDiskFull(store);
    const isFull = () => hasNoSpace || isTooMuch(use, upload.part);
    for await (const chunk of content) {
      if (isFull()) continue;
      add(upload, chunk.length);
      use = spaceWith(upload.network);
      hasNoSpace = isDiskFull(store);
      // An upload that is too large makes way at once, or others that still fit would be refused too.
      if (isFull()) end(upload);
      else yield chunk;
    }
    if (hasNoSpace) refuse("storage_full");
    hold(use, upload.part);
  }

  /** `receive` takes the bytes through `fitting`, and says how many have come in the end. */
  return async <Received extends { size: number }>(
    { account, address, size: announced, replaced: former = 0 }: Upload,
    receive: (fitting: (content: Bytes) => Bytes) => Promise<Received>,
  ): Promise<Received> => {
    const size = Math.max(LEAST_SIZE, announced);
    const replaced = former && Math.max(LEAST_SIZE, former);
    const needed = size - replaced;
    const own = shelf.bytesOf(account) + setAside.of(account) + needed;
    limiter.hold(shelf.ofAccount, own);
    const network = networkOf(address);
    stored.set(network, shelf.bytesFrom(network, account)).set(ALL, shelf.bytesInAll());
    const use = spaceWith(network, needed);
    const isAnew = replaced > 0 && needed <= replaced * GROWTH * shareLeft(use.inAll);
    const part = isAnew ? 0 : own / limiter.most(shelf.ofAccount);
    hold(use, part);
    const uploaded = limiter.shareOf("uploadedBytes", address, account);
    uploaded.check(size);
    const giveBack = uploaded.count(size);
    const upload = { account, part, network, size, added: -replaced };
    begin(upload);
    try {
      const received = await receive((content) => whileItFits(content, upload));
      const kept = Math.max(LEAST_SIZE, received.size);
      uploaded.count(kept);
      for (const name of [network, ALL]) {
        stored.set(name, (stored.get(name) ?? 0) + kept - replaced);
      }
      return received;
    } finally {
      giveBack();
      end(upload);
      if (uploadsFrom.of(network) === 0) stored.delete(network);
    }
  };
}

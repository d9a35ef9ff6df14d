import type { Context } from "../context";
import { isDiskFull } from "../disk";
import type { LimitName } from "../limits";
import { refuse } from "../refusal";
import { networkOf } from "../security/address";
import { LEAST_SIZE } from "../store/storageUse";
import { createTally } from "../tally";

/** Accounts that have more than this part of what one may have leave the last of the space to the others. */
const MUCH = 1 / 64;
const SHARE_WITH_MUCH = 0.8;
/** By no more than this part, something may be larger than what it takes the place of. Then nobody has too much for it. */
const GROWTH = 1 / 8;
/**
 * Accounts that have no more than this part still find room where their network has had its own: somebody who comes there
 * with all that he has stored elsewhere mustn't keep his neighbours from sending a picture.
 */
const LITTLE = 1 / 512;
const NETWORKS_SHARE_WITH_LITTLE = 2;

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
  shares: Shares;
  network: string;
  size: number;
  /** What has arrived beyond what it will take the place of. */
  added: number;
}

/** What it may help to fill, of the space that all share and of its network's part. */
interface Shares {
  ofAll: number;
  ofNetwork: number;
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

  /** The space that all share, and how much of it the network takes up. */
  const spaceWith = (network: string, more = 0) => ({
    inAll: usedBy(ALL) + more,
    percent: (100 * (usedBy(network) + more)) / limiter.most(shelf.inAll),
  });
  type Use = ReturnType<typeof spaceWith>;
  const isTooMuch = ({ inAll, percent }: Use, { ofAll, ofNetwork }: Shares) =>
    inAll > limiter.most(shelf.inAll) * ofAll ||
    percent > limiter.most("storedPercentByAddress") * ofNetwork;
  function hold({ inAll, percent }: Use, { ofAll, ofNetwork }: Shares): void {
    limiter.hold(shelf.inAll, inAll / ofAll);
    limiter.hold("storedPercentByAddress", percent / ofNetwork);
  }
  function sharesWith(own: number, isAnew: boolean): Shares {
    const part = isAnew ? 0 : own / limiter.most(shelf.ofAccount);
    const ofAll = part > MUCH ? SHARE_WITH_MUCH : 1;
    return { ofAll, ofNetwork: part > LITTLE ? ofAll : NETWORKS_SHARE_WITH_LITTLE };
  }

  /** Reads what no longer fits to its end too: most senders listen only then. */
  async function* whileItFits(content: Bytes, upload: UnderWay): Bytes {
    let use = spaceWith(upload.network);
    let hasNoSpace = isDiskFull(store);
    const isFull = () => hasNoSpace || isTooMuch(use, upload.shares);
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
    hold(use, upload.shares);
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
    const shares = sharesWith(own, replaced > 0 && needed <= replaced * GROWTH);
    const network = networkOf(address);
    stored.set(network, shelf.bytesFrom(network, account)).set(ALL, shelf.bytesInAll());
    hold(spaceWith(network, needed), shares);
    const uploaded = limiter.shareOf("uploadedBytes", address, account);
    uploaded.check(size);
    const giveBack = uploaded.count(size);
    const upload = { account, shares, network, size, added: -replaced };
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

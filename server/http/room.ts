import type { LimitName } from "../limits";
import type { Limiter } from "../security/limiter";
import { LEAST_SIZE } from "../store/storageUse";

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

/** Room is set aside before a byte is read, so that uploads sent together can't all fit. */
export function createRoom(limiter: Limiter, shelf: Shelf) {
  const underWay = new Set<Pick<Upload, "account" | "size">>();

  const setAside = (account?: string) =>
    [...underWay]
      .filter((upload) => !account || upload.account === account)
      .reduce((sum, { size }) => sum + size, 0);

  /** `receive` says how many bytes have come in the end. */
  return async <Received extends { size: number }>(
    { account, address, size: announced, replaced = 0 }: Upload,
    receive: () => Promise<Received>,
  ): Promise<Received> => {
    const size = Math.max(LEAST_SIZE, announced);
    const needed = size - replaced;
    limiter.hold(shelf.ofAccount, shelf.bytesOf(account) + setAside(account) + needed);
    limiter.hold(shelf.inAll, shelf.bytesInAll() + setAside() + needed);
    const giveBack = limiter.spend("uploadedBytesByAddress", address, size);
    const room = { account, size };
    underWay.add(room);
    try {
      const received = await receive();
      limiter.count("uploadedBytesByAddress", address, Math.max(LEAST_SIZE, received.size));
      return received;
    } finally {
      giveBack();
      underWay.delete(room);
    }
  };
}

/** For the little that an address has left: whoever asks most often, or first, would get all of it. */
import { hash, randomBytes } from "node:crypto";
import { createCache } from "../cache";

const ADDRESSES_KEPT = 10_000;
/** Whoever has won may come for it much later. */
const WINNERS_KEPT = 50_000;
/** Any other is smaller. */
const LAST_LOT = "~";

interface Round {
  number: number;
  /** The smallest that was drawn in it, and by whom. */
  lot: string;
  name: string | null;
}

/**
 * One place in each `every` milliseconds, drawn among those who have asked in the round before. If nobody had, it goes to
 * the next who asks.
 */
export function createDraws() {
  /** Nobody may choose a name that wins. */
  const secret = randomBytes(16).toString("hex");
  const rounds = createCache<Round>(ADDRESSES_KEPT);
  const winners = createCache<true>(WINNERS_KEPT);
  const placeOf = (address: string, name: string) => `${address} ${name}`;

  return {
    /** Says whether he has won a place. To ask again brings no other lot in the same round. */
    ask(address: string, name: string, every: number): boolean {
      const number = Math.floor(Date.now() / every);
      const place = placeOf(address, name);
      const lot = hash("sha256", `${secret} ${number} ${name}`);
      let round = rounds.get(address);
      if (round?.number !== number) {
        if (round?.name) winners.set(placeOf(address, round.name), true);
        const isOneLeft = !round?.name || number > round.number + 1;
        if (isOneLeft) winners.set(place, true);
        round = { number, lot: LAST_LOT, name: null };
        rounds.set(address, round);
      }
      // Whoever has a place draws for no other.
      if (lot < round.lot && !winners.has(place)) rounds.set(address, { number, lot, name });
      return winners.has(place);
    },

    /** Uses up the place that he may have won. What this returns gives it back. */
    take(address: string, name: string): () => void {
      const place = placeOf(address, name);
      const hadWon = winners.delete(place);
      return () => void (hadWon && winners.set(place, true));
    },
  };
}

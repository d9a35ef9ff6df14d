/**
 * When a push may leave. A push service takes only so many for each phone, whoever causes them, and refuses the rest. So
 * nobody who writes without end may use that up.
 */
import { createCache } from "../cache";
import { SECOND } from "../time";
import { fairestOf, type Named } from "./fairest";

/** Of each share. After that many there is one at a time, and it speaks for all that waited. */
const AT_ONCE = 5;
const APART = 10 * SECOND;
/** The chats of one share, such as those of strangers. Past that, the others speak for whoever has had most. */
const MOST_WAITING = 5;
/** After a refusal the service may have room for one alone, who is to be the first in turn. */
const APART_AFTER_REFUSAL = SECOND;
const NAMES_KEPT = 50_000;

interface Waiting extends Named {
  since: number;
  go(mayLeave: boolean): void;
}

interface Phone {
  name: string;
  waiting: Waiting[];
  refusedUntil: number;
  timer?: NodeJS.Timeout;
}

export function createPace() {
  /** Those for whom something waits, or whose push service has refused something. */
  const phones = new Map<string, Phone>();
  /** Each push adds to it what it takes of its share's time. Whoever has had least lately has the earliest. */
  const spentUntil = createCache<number>(NAMES_KEPT);

  const spentBy = (phone: Phone, name = "") => spentUntil.get(`${phone.name} ${name}`) ?? 0;

  const mayLeaveAt = (phone: Phone, { from: [share] }: Named) =>
    spentBy(phone, share) - (AT_ONCE - 1) * APART;

  function phoneNamed(name: string): Phone {
    const phone = phones.get(name) ?? { name, waiting: [], refusedUntil: 0 };
    phones.set(name, phone);
    return phone;
  }

  function end(phone: Phone, one: Waiting, mayLeave: boolean): void {
    phone.waiting = phone.waiting.filter((other) => other !== one);
    one.go(mayLeave);
  }

  function letNextGo(phone: Phone): void {
    const now = performance.now();
    const due = () => phone.waiting.filter((one) => mayLeaveAt(phone, one) <= now);
    // Whoever comes anew stands behind those who wait, or names that are ever new would keep them waiting.
    const rankOf = (name: string, { since }: Waiting) => Math.max(since, spentBy(phone, name));
    const next = phone.refusedUntil <= now && fairestOf(due(), rankOf);
    if (next) {
      for (const name of next.from) {
        spentUntil.set(`${phone.name} ${name}`, Math.max(now, spentBy(phone, name)) + APART);
      }
      end(phone, next, true);
      if (due().length > 0) phone.refusedUntil = now + APART_AFTER_REFUSAL;
    }
    lookAgain(phone, now);
  }

  function lookAgain(phone: Phone, now: number): void {
    clearTimeout(phone.timer);
    const soonest = Math.min(...phone.waiting.map((one) => mayLeaveAt(phone, one)));
    const at = Math.max(phone.refusedUntil, phone.waiting.length > 0 ? soonest : 0);
    if (at <= now && phone.waiting.length === 0) phones.delete(phone.name);
    else phone.timer = setTimeout(() => letNextGo(phone), at - now).unref();
  }

  return {
    /** Resolves with false if others speak for it. `from` begins with its share. */
    turnFor(name: string, from: readonly string[]): Promise<boolean> {
      const phone = phoneNamed(name);
      const turn = new Promise<boolean>((go) =>
        phone.waiting.push({ from, go, since: performance.now() }),
      );
      letNextGo(phone);
      const beside = phone.waiting.filter((one) => one.from[0] === from[0]);
      if (beside.length > MOST_WAITING) {
        // Among equals the last who came.
        const most = fairestOf(beside.toReversed(), (name) => -spentBy(phone, name));
        if (most) end(phone, most, false);
      }
      return turn;
    },

    /** The push service wants nothing for this phone for so long. */
    noteRefusal(name: string, ms: number): void {
      const phone = phoneNamed(name);
      const now = performance.now();
      phone.refusedUntil = Math.max(phone.refusedUntil, now + ms);
      lookAgain(phone, now);
    },

    /** For a phone that is here. */
    endWaits(name: string): void {
      const phone = phones.get(name);
      for (const { go } of phone?.waiting.splice(0) ?? []) go(true);
    },
  };
}

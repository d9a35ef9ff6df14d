/** The group's last member comes and goes, and what he has of the others' deeds follows from that. */
import type { Deed } from "./model";
import { bring, type Chat, type Person, persistently } from "./stage";

/** The guest changes once in each round, so that all has come to rest before. The first round has no change. */
const ROUNDS = ["stay", "go", "come"] as const;

export function createCompany({ chatId, people }: Chat, note: (says: string) => void) {
  const [admin, guest] = [people[0], people.at(-1)];
  if (!admin || !guest) throw new Error("The group is empty");
  let isIn = true;
  let round = 0;
  let change: Promise<void> | undefined;

  return {
    /** Goes on in the background, through whatever goes wrong. */
    beginRound(): void {
      const kind = ROUNDS[round++ % ROUNDS.length];
      if (kind === "stay") return;
      isIn = kind === "come";
      note(`${admin.name} ${isIn ? "invites" : "removes"} ${guest.name}`);
      change = isIn
        ? bring(admin, guest, chatId)
        : persistently(() => admin.hands.removeMember(chatId, guest.number));
      // Awaited at the end of the round.
      change.catch(() => {});
    },

    async endRound(): Promise<void> {
      await change;
      change = undefined;
    },

    mayAct: (person: Person) => person !== guest || (isIn && !change),

    /** Those who must list each other now. */
    members(): string[] {
      const present = people.filter((person) => person !== guest || isIn);
      return [...new Set(present.map(({ number }) => number))].sort();
    },

    /** A deed as it counts for the guest too, who gets it or not while he comes or goes. */
    seenByAll(deed: Deed): Deed {
      if (!change && isIn) return deed;
      return {
        ...deed,
        apply(message, label) {
          deed.apply(message, label);
          message.on[guest.number] = "unknown";
        },
      };
    },
  };
}

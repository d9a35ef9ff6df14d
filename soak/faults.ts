/** The faults that happen to people during a run. */
import { type Person, type Stage, whenStarted } from "./stage";

export interface Fault {
  name: string;
  strike(victim: Person, stage: Stage): Promise<void> | void;
  /** The fault ends the page: what the victim was just doing may or may not have been stored. */
  interrupts?: true;
  /** Ends a fault that lasts. */
  mend?(victim: Person, stage: Stage): Promise<void>;
}

const mendLine = ({ phone }: Person) => phone.restoreNetwork();

const swallowing = (direction: "up" | "down" | "both"): Fault => ({
  name: `a line that swallows (${direction})`,
  strike: ({ phone }) => phone.line.swallow(direction),
  mend: mendLine,
});

export const FAULTS: readonly Fault[] = [
  {
    name: "a kill of the browser",
    interrupts: true,
    async strike({ phone }) {
      await phone.kill();
      await phone.start();
      await whenStarted(phone);
    },
  },
  {
    name: "a reload",
    interrupts: true,
    async strike({ phone }) {
      await phone.open();
      await whenStarted(phone);
    },
  },
  {
    name: "a kill of the server",
    strike: (_victim, { server }) => server.kill(),
    mend: (_victim, { server }) => server.start(),
  },
  { name: "a cut line", strike: ({ phone }) => phone.cutNetwork(), mend: mendLine },
  swallowing("up"),
  swallowing("down"),
  swallowing("both"),
];

import type { CallPerson } from "@/calls/currentCall";
import { CallerCard } from "../call/CallerCard";
import { useMedia } from "../useMedia";

/** The person who didn't answer. On a short phone the portrait leaves room for what can be left. */
export function CalledPerson({ person }: { person: CallPerson }) {
  return <CallerCard person={person} isCompact={useMedia("(max-height: 38em)")} />;
}

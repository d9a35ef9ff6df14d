/*
 * Decides whether a home tab shows its introductory card and records when that card is finished.
 * The flags belong to the current account and are read once, when the hook first runs; from then
 * on an event on either channel can hide the card, and nothing here brings it back while the
 * component stays mounted.
 */
import { useCallback, useEffect, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { emitLocalEvent, subscribeTo } from "@/core/events";
import { type PerAccount, type Pref, prefs } from "@/core/prefs";

const ALL = { done: prefs.ONBOARDING_V1_DONE, channel: EListners.onboardingV1Done };
const TABS = {
  contacts: undefined,
  messages: {
    done: prefs.ONBOARDING_V1_DONE_MESSAGES,
    channel: EListners.onboardingV1MessagesDone,
  },
  calls: { done: prefs.ONBOARDING_V1_DONE_CALLS, channel: EListners.onboardingV1CallsDone },
};

type Step = PerAccount<Pref<boolean, true>>;

const isSet = (step: Step) => step.of(currentUserNumber()).get();
const set = (step: Step) => step.of(currentUserNumber()).set(true);

function markDone(): void {
  set(ALL.done);
  emitLocalEvent(ALL.channel, true);
}

/** Whether a tab still shows the first steps. Only an account made on this device has them. */
export function useOnboarding(tab: keyof typeof TABS = "contacts") {
  const own = TABS[tab];
  const [showOnboarding, setShown] = useState(
    () => isSet(prefs.ONBOARDING_V1_NEW_USER) && !isSet(ALL.done) && !(own && isSet(own.done)),
  );

  useEffect(() => subscribeTo(ALL.channel, () => setShown(false)), []);
  // Contacts has no entry of its own, so `own` is undefined there and the effect subscribes to
  // nothing.
  useEffect(() => own && subscribeTo(own.channel, () => setShown(false)), [own]);

  /** Other tabs that exist already keep their card. */
  const markTabDone = useCallback(() => {
    if (!own || isSet(own.done)) return;
    set(own.done);
    // The shared flag is set without emitting its channel, so tabs mounted later start without the
    // card.
    set(ALL.done);
    emitLocalEvent(own.channel, true);
  }, [own]);

  return { showOnboarding, markDone, markTabDone };
}

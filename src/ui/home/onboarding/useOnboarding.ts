import { useCallback, useEffect, useState } from "react";
import { accountKey } from "@/core/account";
import { EListners } from "@/core/channels";
import { emitLocalEvent, subscribeTo } from "@/core/events";
import { prefService } from "@/core/prefs";

const NEW_USER = "ONBOARDING_V1_NEW_USER";
const ALL = { key: "ONBOARDING_V1_DONE", channel: EListners.onboardingV1Done };
const TABS = {
  contacts: undefined,
  messages: { key: "ONBOARDING_V1_DONE_MESSAGES", channel: EListners.onboardingV1MessagesDone },
  calls: { key: "ONBOARDING_V1_DONE_CALLS", channel: EListners.onboardingV1CallsDone },
};

const isSet = (key: string) => prefService.getSetting(accountKey(key)) !== "";
const set = (key: string) => prefService.setSetting(accountKey(key), true);

function markDone(): void {
  set(ALL.key);
  emitLocalEvent(ALL.channel, true);
}

/** Whether a tab still shows the first steps. Only an account made on this device has them. */
export function useOnboarding(tab: keyof typeof TABS = "contacts") {
  const own = TABS[tab];
  const [showOnboarding, setShown] = useState(
    () => isSet(NEW_USER) && !isSet(ALL.key) && !(own && isSet(own.key)),
  );

  useEffect(() => subscribeTo(ALL.channel, () => setShown(false)), []);
  useEffect(() => own && subscribeTo(own.channel, () => setShown(false)), [own]);

  /** Other tabs that exist already keep their card. */
  const markTabDone = useCallback(() => {
    if (!own || isSet(own.key)) return;
    set(own.key);
    set(ALL.key);
    emitLocalEvent(own.channel, true);
  }, [own]);

  return { showOnboarding, markDone, markTabDone };
}

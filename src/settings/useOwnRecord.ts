import { useState } from "react";
import { EListners } from "@/core/channels";
import { type Corvel, corvelService } from "@/core/corvel";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useFocusEffect } from "@/ui/shell/navigation/place";

/** A copy of the account's record, taken anew whenever the screen is back in front or told to. */
export function useOwnRecord(): [user: Corvel, refresh: () => void] {
  const [user, setUser] = useState(() => ({ ...corvelService.get() }));
  const refresh = () => setUser({ ...corvelService.get() });
  useFocusEffect(refresh);
  useLocalEvent(EListners.userSettings, refresh);
  useLocalEvent(EListners.updateUserOnSettingScreen, refresh);
  // An unlock may have opened the skip window, or changed the mode.
  useLocalEvent(EListners.lockChanged, refresh);
  return [user, refresh];
}

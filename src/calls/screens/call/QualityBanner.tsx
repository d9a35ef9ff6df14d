import { useState } from "react";
import type { Call } from "@/calls/currentCall";
import { callSpeed } from "@/calls/quality/speed";
import { useStore } from "@/core/createStore";
import { lettersOf } from "@/core/helpers/text";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./caller.module.css";
import { nameOf } from "./phrases";

const LONGEST_NAME = 16;

function shortName(name: string): string {
  const letters = lettersOf(name);
  if (letters.length <= LONGEST_NAME) return name || translateText("CALL_NETWORK_OTHER_PERSON");
  return `${letters.slice(0, LONGEST_NAME).join("").trim()}…`;
}

/**
 * The call service judges both sides. In a call of the app itself, what arrives too slowly speaks against
 * the own line, and what leaves too slowly against the other one.
 */
function useQuality({ path, quality }: Call): Call["quality"] {
  const { mine, other } = useStore(callSpeed);
  if (path === "device") return quality;
  return { self: Boolean(other?.isSlow), peer: Boolean(mine?.isSlow) };
}

/** Whose connection is poor, until it is closed or the line is good again. Lost sound doesn't reopen it. */
export function QualityBanner({ call }: { call: Call }) {
  const { self, peer } = useQuality(call);
  const isPoor = self || peer;
  const [isDismissed, setDismissed] = useState(false);
  if (isDismissed && !isPoor) setDismissed(false);
  // Always there: screen readers only announce changes to a region that they know already.
  if (!isPoor || isDismissed || call.phase !== "connected") {
    return <div role="status" className="unseen" />;
  }
  return (
    <div role="status" className={styles.quality} data-testid="callNetworkQualityBanner_View_1">
      <Icon name="warning" size={18} />
      <span>
        {self
          ? translateText("CALL_NETWORK_POOR_CONNECTION")
          : translateText(
              "CALL_NETWORK_WEAK_PEER_TITLE",
              shortName(nameOf(call.participants[0].person)),
            )}
      </span>
      <IconButton
        name="Cross-01"
        size={18}
        label={translateText("CLOSE")}
        onClick={() => setDismissed(true)}
      />
    </div>
  );
}

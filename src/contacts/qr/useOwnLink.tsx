import { type ReactNode, useEffect, useState } from "react";
import { useIsConcealing } from "@/core/appLock";
import { useOwnRecord } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { obtainLink } from "./ownLink";
import styles from "./qr.module.css";

export interface OwnLink {
  /** Empty until there is one. */
  link: string;
  /** To show in place of the code when there will be none. */
  failure: ReactNode;
}

/**
 * The account's link, which the server is asked for; until it answers, the one that the phone has.
 * After the decoy PIN it stays away as if there were no connection: whoever scans it becomes a
 * contact of the real account.
 */
export function useOwnLink(): OwnLink {
  const isConcealing = useIsConcealing();
  const { qrLink } = useOwnRecord();
  const [hasFailed, setFailed] = useState(false);
  const isMissing = !qrLink && !isConcealing;

  async function obtain(): Promise<void> {
    setFailed(false);
    try {
      await obtainLink();
    } catch (error) {
      logFailure("Getting the QR code", error);
      setFailed(true);
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => {
    if (!isConcealing) void obtain();
  }, [isConcealing]);

  if (!isMissing && !isConcealing) return { link: qrLink ?? "", failure: null };
  const failure = (hasFailed || isConcealing) && (
    <div className={styles.failure}>
      <p>{translateText("QR_CODE_NOT_LOADED")}</p>
      <AppButton variant="soft" compact onClick={() => isMissing && void obtain()}>
        {translateText("TRY_AGAIN")}
      </AppButton>
    </div>
  );
  return { link: "", failure: failure || null };
}

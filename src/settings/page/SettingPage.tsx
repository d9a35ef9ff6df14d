import type { ReactNode } from "react";
import { useIsConcealing } from "@/core/appLock";
import { type Corvel, useOwnRecord } from "@/core/corvel";
import { STARTING_SETTINGS } from "@/core/corvel/startingSettings";
import { type TextKey, translateText } from "@/core/texts";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import type { IconName } from "@/ui/kit/icons/Icon";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { useLeave } from "@/ui/shell/navigation/place";
import styles from "./page.module.css";

interface SettingPageProps {
  title: TextKey;
  icon?: IconName;
  /** One sentence under the picture. */
  lead?: TextKey;
  /** At the end of the header. */
  action?: ReactNode;
  onBack?: () => void;
  children: ReactNode;
}

/** What every page of a setting looks like: its name, its picture, its switches, its explanation. */
export function SettingPage({ title, icon, lead, action, onBack, children }: SettingPageProps) {
  const leave = useLeave();
  return (
    <Screen>
      <SettingHeaderComponent title={translateText(title)} onBack={onBack ?? leave}>
        {action}
      </SettingHeaderComponent>
      <ScrollArea>
        {icon && (
          <div className={styles.intro}>
            <Engraving icon={icon} />
            {lead && <p>{translateText(lead)}</p>}
          </div>
        )}
        {children}
      </ScrollArea>
    </Screen>
  );
}

interface Paragraph {
  title?: TextKey;
  text: TextKey;
}

export function Explanation({ of }: { of: readonly Paragraph[] }) {
  return (
    <div className={styles.explanation}>
      {of.map(({ title, text }) => (
        <section key={text}>
          {title && <h2>{translateText(title)}</h2>}
          <p>{translateText(text)}</p>
        </section>
      ))}
    </div>
  );
}

/** The account's own record as a page may show it: while the app conceals, that of a new account. */
export function useShownRecord(): Corvel {
  const record = useOwnRecord();
  return useIsConcealing() ? STARTING_SETTINGS : record;
}

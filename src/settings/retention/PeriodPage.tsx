import type { ReactNode } from "react";
import type { TextKey } from "@/core/texts";
import { translateText } from "@/core/texts";
import type { IconName } from "@/ui/kit/icons/Icon";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { AccountSwitch } from "../page/AccountSwitch";
import { SettingPage } from "../page/SettingPage";
import { useAskFirst } from "../page/useAskFirst";

export interface Period {
  /** Its seconds, as they are stored and sent. */
  value: string;
  text: string;
}

interface PeriodPageProps {
  title: TextKey;
  icon: IconName;
  explanation: TextKey;
  periods: readonly Period[];
  /** Empty while the setting is off. */
  chosen: string;
  /** The one that comes with the switch. */
  usual: string;
  /** Asked before it is switched on. */
  warn?(): Promise<boolean>;
  /** Empty to switch it off. */
  save(value: string): Promise<unknown>;
  children?: ReactNode;
}

/**
 * What erases by itself after a period. Only its owner may have it erase sooner, or may keep what he wants gone before
 * somebody else gets in. So each change takes the PIN.
 */
export function PeriodPage(props: PeriodPageProps) {
  const { title, icon, explanation, periods, chosen, usual, warn, save, children } = props;
  const askFirst = useAskFirst();

  const choose = (wanted: string) => askFirst(() => void save(wanted));

  async function toggle(isOn: boolean): Promise<void> {
    if (!isOn) choose("");
    else if (!warn || (await warn())) choose(usual);
  }

  return (
    <SettingPage title={title} icon={icon}>
      <Block note={translateText(explanation)}>
        <AccountSwitch text={translateText(title)} isOn={chosen !== ""} change={toggle} />
      </Block>
      <Block>
        {periods.map(({ value, text }) => (
          <SettingListItem
            key={value}
            text={text}
            showAdded={value === chosen}
            DontShowArrow
            disabled={chosen === ""}
            onClick={() => choose(value)}
          />
        ))}
      </Block>
      {children}
    </SettingPage>
  );
}

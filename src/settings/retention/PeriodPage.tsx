import type { ReactNode } from "react";
import type { TextKey } from "@/core/texts";
import { translateText } from "@/core/texts";
import type { IconName } from "@/ui/kit/icons/Icon";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { AccountSwitch } from "../page/AccountSwitch";
import { SettingPage } from "../page/SettingPage";

export interface Period {
  /** What is stored and sent. */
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
  toggle(isOn: boolean): Promise<unknown>;
  choose(value: string): Promise<unknown>;
  children?: ReactNode;
}

/** A setting that is off, or one of a few periods. */
export function PeriodPage(props: PeriodPageProps) {
  const { title, icon, explanation, periods, chosen, toggle, choose, children } = props;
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
            onClick={() => void choose(value)}
          />
        ))}
      </Block>
      {children}
    </SettingPage>
  );
}

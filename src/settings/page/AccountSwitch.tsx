import { type ComponentProps, useState } from "react";
import { SettingSwitch } from "@/ui/kit/rows/SettingListItem";

interface AccountSwitchProps
  extends Omit<ComponentProps<typeof SettingSwitch>, "defaultValue" | "controlled" | "callback"> {
  /** What is stored. */
  isOn: boolean;
  /** Ends when the change is stored or given up. */
  change(isOn: boolean): Promise<unknown>;
}

/** Shows the new position while the change is on its way, and then always what is stored. */
export function AccountSwitch({ isOn, change, ...row }: AccountSwitchProps) {
  const [wanted, setWanted] = useState<boolean | null>(null);

  async function toggle(value: boolean): Promise<void> {
    setWanted(value);
    try {
      await change(value);
    } finally {
      setWanted(null);
    }
  }

  return <SettingSwitch {...row} controlled defaultValue={wanted ?? isOn} callback={toggle} />;
}

/*
 * Lays out blocks of settings rows in their variants: with a value, a detail, a red dot, a tick,
 * disabled, destructive or without an arrow. Apart from the switch, the rows are given no handlers
 * here.
 */
import { useState } from "react";
import { ScrollArea } from "../frame/Screen";
import { Block, SettingListItem, SettingSwitch } from "../rows/SettingListItem";

export function SettingsPage() {
  // Gives the switch its starting value and takes each change it reports. It belongs to this page
  // alone, so leaving the tab and coming back starts it at false again.
  const [isQuiet, setQuiet] = useState(false);
  return (
    <ScrollArea>
      <Block>
        <SettingSwitch
          iconName="DND"
          text="Do not disturb"
          defaultValue={isQuiet}
          callback={setQuiet}
        />
      </Block>
      <Block>
        <SettingListItem iconName="logo" text="Our mission" />
      </Block>
      <Block title="Security" note="Only this phone knows your decoy PIN.">
        <SettingListItem iconName="ChangePIN" text="Change PIN" value="4 digits" />
        <SettingListItem
          iconName="LoginID"
          text="Set up login ID"
          detail="Log in without your Quon"
        />
        <SettingListItem iconName="DecoyPIN" text="Decoy PIN" showTradeMark showAdded />
        <SettingListItem iconName="AccountRecovery" text="Account recovery" showRedDot />
        <SettingListItem iconName="Upload" text="Backup" disabled />
      </Block>
      <Block>
        <SettingListItem text="English" showAdded />
        <SettingListItem text="Español" DontShowArrow />
      </Block>
      <Block>
        <SettingListItem iconName="Signout" text="Sign out" destructive DontShowArrow />
      </Block>
    </ScrollArea>
  );
}

/*
 * Lays out the kit's controls in their various states on one scrolling page, to be looked at and
 * tried. Most are fixed samples without handlers; only the switches and the header at the end
 * change state, which lives in this component and is lost when it unmounts.
 */
import { useState } from "react";
import { AppButton } from "../buttons/AppButton";
import { IconButton } from "../buttons/IconButton";
import { TextButton } from "../buttons/TextButton";
import { AnimatedRadioButton } from "../fields/AnimatedRadioButton";
import { SwitchComponent } from "../fields/SwitchComponent";
import { TextField } from "../fields/TextField";
import { ScrollArea } from "../frame/Screen";
import { SettingHeaderComponent } from "../frame/SettingHeaderComponent";
import { Badge, Dot, PulseAnimation } from "../marks/Badge";
import { ActivityIndicator, CustomBarLoader } from "../marks/Progress";
import { YarvoNumberFormator } from "../marks/YarvoNumberFormator";
import styles from "./Gallery.module.css";

export function ControlsPage() {
  // Shared by two switches that always show opposites. "Off" gets `!isOn` and turns its answer
  // round again: pressed at the start, it reports true, `isOn` becomes false, and "On" follows
  // through its changed `defaultValue`.
  const [isOn, setOn] = useState(true);
  // Starts true, so the header opens with "Cancel" and "Select all". "Cancel" makes it false,
  // which leaves the left side empty, as no `onBack` is given, and puts "Select" on the right to
  // return. "Select all" has no handler here.
  const [isSelecting, setSelecting] = useState(true);
  // The first shelf is drawn twice, enabled and then disabled. The fields get `defaultValue`
  // rather than `value`, so they can be typed in without any state here. The disabled switch has a
  // callback because its props require one, but a disabled button gets no clicks.
  return (
    <ScrollArea>
      {[false, true].map((disabled) => (
        <div key={String(disabled)} className={styles.shelf}>
          <AppButton disabled={disabled}>Next</AppButton>
          <AppButton disabled={disabled} variant="soft">
            Log in
          </AppButton>
          <AppButton disabled={disabled} variant="danger">
            Erase
          </AppButton>
        </div>
      ))}
      <div className={styles.shelf}>
        <AppButton showLoader>Next</AppButton>
        <AppButton iconName="add" compact>
          Add
        </AppButton>
        <TextButton>Sign out</TextButton>
      </div>
      <div className={styles.pairs}>
        <TextField label="Screen name" />
        <TextField
          label="Password"
          type="password"
          defaultValue="secret"
          trailing={<IconButton name="eye" label="Show password" />}
        />
        <TextField label="Email" defaultValue="mara@" error="Finish the address." />
        <TextField label="Disabled" disabled />
      </div>
      <div className={styles.shelf}>
        <SwitchComponent label="Off" defaultValue={!isOn} callback={(value) => setOn(!value)} />
        <SwitchComponent label="On" defaultValue={isOn} callback={setOn} />
        <SwitchComponent label="Disabled" defaultValue disabled callback={setOn} />
        <AnimatedRadioButton isSelected />
        <AnimatedRadioButton isSelected={false} />
        <ActivityIndicator />
      </div>
      <div className={styles.shelf}>
        <Badge variant="unread" count={7} />
        <Badge variant="unread" count={128} />
        <Badge count={3} />
        <Badge count="99+" />
        <Dot />
        <PulseAnimation />
        <YarvoNumberFormator number="482905317" />
      </div>
      <CustomBarLoader />
      <SettingHeaderComponent
        title="Blocked Quons"
        selectionMode={isSelecting}
        onSelectPress={() => setSelecting(true)}
        onCancelSelection={() => setSelecting(false)}
      />
    </ScrollArea>
  );
}

/*
 * Lists the devices linked to the account and lets the user add or remove one. On focus the
 * devices are read from the local database, then noted anew through the session service and read
 * once more, while an event drops those that go in the meantime. Without linked devices the screen
 * explains linking instead. Both views share the steps and the button, which goes through
 * openScanner and its checks.
 */
import { useState } from "react";
import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { emitModalData } from "@/core/modals";
import { isSocketConnected } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import type { UserDeviceRecord } from "@/db/accounts/devices";
import { device } from "@/device";
import { removeLinkedDevice } from "@/devicelink/removal";
import { noteOtherDevices } from "@/services/session/devices";
import { getLastSeenTimeFormat } from "@/services/texts/timeLabels";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useFocusEffect, useLeave } from "@/ui/shell/navigation/place";
import styles from "./linking.module.css";
import { openScanner } from "./openScanner";

/**
 * The order counts: Steps renders these keys as a numbered list.
 */
const STEPS = [
  "OPEN_DESKTOP_APP",
  "SCAN_QR_CODE_USING_YARVO_APP",
  "YOUR_DEVICES_WILL_SECURELY_SYCN",
] as const;

/**
 * The modal doesn't close itself. It gets a callback that emits the same name with false, and runs
 * it when its button is pressed.
 */
function explain(): void {
  const callback = () => emitModalData("LinkDeviceLearnMoreModal", false);
  emitModalData("LinkDeviceLearnMoreModal", true, { callback });
}

function LinkButton() {
  return (
    <AppButton iconName="Plus-01" onClick={openScanner}>
      {translateText("LINK_A_DEVICE")}
    </AppButton>
  );
}

function Steps() {
  return (
    <ol className={styles.steps}>
      {STEPS.map((key) => (
        <li key={key} dir="auto">
          {translateText(key)}
        </li>
      ))}
    </ol>
  );
}

function NoneLinked() {
  return (
    <ScrollArea className={styles.none}>
      <Engraving icon="LinkDevice" size={148} />
      <h2>{translateText("LINK_A_DEVICE_V2")}</h2>
      <p>{translateText("LINK_DESCRIPTION_LINE_V2")}</p>
      <TextButton onClick={explain}>
        {translateText("LEARN_MORE")} <span aria-hidden>›</span>
      </TextButton>
      <p className={styles.address}>
        {translateText("DOWNLOAD_DESKTOP_VERSION")}
        <b className="selectable">{device.info.origin}</b>
      </p>
      <Steps />
      <LinkButton />
      <p className={styles.promise}>
        <Icon name="OfflineLock" size={16} />
        {translateText("ALL_MESSAGES_ARE_ENCRYPTED_END_TO_END_ACROSS_DEVICES")}
      </p>
    </ScrollArea>
  );
}

interface DeviceItemProps {
  linked: UserDeviceRecord;
  onRemove: () => void;
}

function DeviceItem({ linked, onRemove }: DeviceItemProps) {
  // A device may have no name; the row, the label of its button and the question before removal
  // then go without one.
  const name = linked.deviceName ?? "";
  return (
    <li>
      <span className="grow">
        <b className="one-line" dir="auto">
          {name}
        </b>
        <small>
          {translateText("ACTIVE_AT", getLastSeenTimeFormat(Number(linked.dateUpdated)))}
        </small>
      </span>
      <IconButton
        name="Delete"
        label={translateText("UNLINK_DEVICE", name)}
        className={styles.remove}
        onClick={onRemove}
      />
    </li>
  );
}

/** The devices that share the account, and the way to another. */
export function ScanDevicesList() {
  const leave = useLeave();
  const [devices, setDevices] = useState<readonly UserDeviceRecord[]>([]);
  const [isLoading, setLoading] = useState(true);
  // The primary device is left out, so an account with just that one counts as having none linked.
  const linked = devices.filter(({ isPrimary }) => !isPrimary);

  // A removal made here can be followed by the event for the same device. The filter works on the
  // latest list and does nothing for a device that is already gone, so either may come first.
  function drop(gone: string): void {
    setDevices((list) => list.filter(({ deviceUdid }) => deviceUdid !== gone));
  }
  async function read(): Promise<void> {
    setDevices(await dbService.getUserDeviceInfo());
  }
  // The local read ends the loading state whether it succeeds or fails, so a stored list shows
  // without waiting for the network. The returned function ends the subscription, and focus starts
  // it again.
  useFocusEffect(() => {
    inBackground(
      "Reading the devices",
      read().finally(() => setLoading(false)),
    );
    // The server knows when each device was last in use.
    const noted = noteOtherDevices(requireCurrentUser()).then(read);
    // Runs apart from the first read: should it fail, the stored list stays as it is.
    inBackground("Asking for the account's devices", noted);
    return subscribeTo(EListners.UPDATE_SYNCED_DEVICE, ({ deviceUdid }) => drop(deviceUdid));
  });

  async function remove({ deviceUdid, deviceName }: UserDeviceRecord): Promise<void> {
    const isConfirmed = await alertService.ask({
      title: "Yarvo",
      message: translateText("UNLINK_DEVICE_QUESTION", deviceName ?? ""),
      confirmText: translateText("DELETE"),
      style: "destructive",
    });
    // The removal goes by deviceUdid, so a record without one is left alone even after a yes.
    if (!isConfirmed || !deviceUdid) return;
    // Without a connection the removal may take days, and the device stays listed.
    setLoading(isSocketConnected());
    // The row is dropped once this has finished, and not when the user confirms. With a connection
    // the spinner stands in for the list until then.
    await removeLinkedDevice(deviceUdid);
    drop(deviceUdid);
    setLoading(false);
  }

  const header = <SettingHeaderComponent title={translateText("LINK_DEVICES")} onBack={leave} />;
  // While the first read is under way the list is empty too. Just the header shows then, so that
  // the invitation to link doesn't flash up for someone who has linked devices.
  if (linked.length === 0) {
    return (
      <Screen>
        {header}
        {!isLoading && <NoneLinked />}
      </Screen>
    );
  }
  // The spinner replaces the rows alone; the steps and the button above them stay usable while a
  // device is being removed.
  return (
    <Screen>
      {header}
      <ScrollArea className={styles.some}>
        <Engraving icon="LinkDevice" size={80} />
        <h2>{translateText("TO_LINK_A_NEW_DEVICE")}</h2>
        <Steps />
        <LinkButton />
        <small>{translateText("YOU_CAN_MANAGE_LINKED_DEVICES")}</small>
      </ScrollArea>
      <div className={styles.sheet}>
        {isLoading ? (
          <ActivityIndicator size={32} />
        ) : (
          <ul>
            {linked.map((item) => (
              <DeviceItem
                key={item.deviceUdid}
                linked={item}
                onRemove={() => inBackground("Removing a device", remove(item))}
              />
            ))}
          </ul>
        )}
      </div>
    </Screen>
  );
}

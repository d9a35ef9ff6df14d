/*
 * Draws one switch for each privacy setting from a table and saves a setting as soon as its switch
 * is turned. Some fields are stored the other way round, and `isHidden` and `change` both turn the
 * value over, so that a switch that is on means hidden throughout. Any new row must state which
 * way its field is stored.
 */
import { apiService } from "@/api";
import { requireCurrentUser } from "@/core/account";
import { type Corvel, corvelService } from "@/core/corvel";
import { type TextKey, translateText } from "@/core/texts";
import { socketService } from "@/transport";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { isOn } from "@/wire/json";
import { AccountSwitch } from "../page/AccountSwitch";
import { changeSetting } from "../page/changeSetting";
import { SettingPage, useShownRecord } from "../page/SettingPage";

interface HidingSwitch {
  text: TextKey;
  detail: TextKey;
  field: "hideQuon" | "hideDS" | "hideLastSeen" | "hideNameInPush";
  /** The field says, against its name, whether the thing is shown. */
  isStoredAsShown?: true;
  /**
   * Gets the value as stored, already turned over where needed, not the position of the switch.
   */
  send(value: boolean): Promise<unknown>;
  /** Friends' phones keep the setting beside their contact. */
  isFriendsBusiness?: true;
  announce?(value: boolean): void;
}

const SWITCHES: readonly HidingSwitch[] = [
  {
    text: "HIDE_QUON",
    detail: "HIDE_QUON_DESCRIPTION",
    field: "hideQuon",
    isStoredAsShown: true,
    send: (hideQuon) => apiService.updateUser({ hideQuon }),
    isFriendsBusiness: true,
  },
  {
    text: "HIDE_DELIVERY_STATUS",
    detail: "HIDE_DELIVERY_STATUS_DESCRIPTION",
    field: "hideDS",
    isStoredAsShown: true,
    send: (hideDS) => apiService.updateUser({ hideDS }),
    isFriendsBusiness: true,
  },
  {
    text: "HIDE_ONLINE_LAST_SEEN",
    detail: "HIDE_ONLINE_LAST_SEEN_DESCRIPTION",
    field: "hideLastSeen",
    send: (hideLastSeen) => apiService.updateUser({ hideLastSeen }),
    announce: (hideLastSeen) =>
      socketService.emitSocketEvent("onHideLastSeen", {
        hideLastSeen,
        userNumber: requireCurrentUser(),
      }),
  },
  {
    text: "HIDE_NAEM_IN_NOTIFICATION",
    detail: "HIDE_NAEM_IN_NOTIFICATION_DESCRIPTION",
    field: "hideNameInPush",
    send: apiService.hideNameInNotification,
  },
];

function isHidden({ field, isStoredAsShown }: HidingSwitch, user: Corvel): boolean {
  // An unset field counts as not hidden in both kinds: the fallback is true where true means
  // shown, and false elsewhere.
  const stored = user[field] ?? Boolean(isStoredAsShown);
  // Unequal means hidden: `hideQuon` stored as false gives false !== true, and `hideLastSeen`
  // stored as true gives true !== false.
  return isOn(stored) !== Boolean(isStoredAsShown);
}

async function change(row: HidingSwitch, hides: boolean): Promise<void> {
  const { field, isStoredAsShown, isFriendsBusiness, send, announce } = row;
  // The same step backwards: hiding sends false for `hideQuon` (true !== true) and true for
  // `hideLastSeen` (true !== false).
  const value = hides !== Boolean(isStoredAsShown);
  await changeSetting({
    send: () => send(value),
    async apply() {
      // The record gets the very value that was sent, and the announcement follows only once it is
      // written.
      await corvelService.set({ [field]: value });
      announce?.(value);
    },
    confirms: true,
    ...(isFriendsBusiness && { toldAs: "updateHideMyQuon" }),
  });
}

export function HideMyQuon() {
  const user = useShownRecord();
  return (
    <SettingPage title="CHAT_PRIVACY">
      {SWITCHES.map((row) => (
        <Block key={row.field} note={translateText(row.detail)}>
          <AccountSwitch
            text={translateText(row.text)}
            isOn={isHidden(row, user)}
            change={(hides) => change(row, hides)}
          />
        </Block>
      ))}
    </SettingPage>
  );
}

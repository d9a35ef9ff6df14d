/*
 * Lays out the settings tab: the profile card, the notice of a new release, then blocks of rows
 * under their headings. The plain rows come as data from `rowsFor`, already filtered, and
 * `drawRow` turns them into list items whose press goes through `pressRow`. Rows that work out
 * their own state are components placed among them. Coming back to the tab ends an account switch
 * that was begun, and pressing the tab while it is in front scrolls the list to the top.
 */
import { useRef } from "react";
import { openSignOutModal } from "@/account/dialogs/signOut";
import { endAccountSwitch } from "@/account/switch/endAccountSwitch";
import { useIsConcealing } from "@/core/appLock";
import { EListners } from "@/core/channels";
import type { Corvel } from "@/core/corvel";
import { useOwnRecord } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { AccountAvatar } from "@/ui/kit/avatar/Avatar";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import { isMotionWelcome } from "@/ui/kit/motion";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useFocusEffect, useIsFocused, useLeave } from "@/ui/shell/navigation/place";
import { formatNumber } from "@/wire/numbers";
import { DoNotDisturbItem } from "./DoNotDisturbItem";
import {
  SwitchAccountItem,
  TouchIdSettingItem,
  VersionLine,
  VersionUpdateSettingsButton,
} from "./items";
import { PinDisableComponent } from "./PinDisableComponent";
import { pressRow, type Row, rowsFor } from "./rows";
import styles from "./settings.module.css";

/**
 * The whole card is one button that leads to the profile's editor. A record without a number still
 * draws, since `formatNumber` then gets an empty text.
 */
function ProfileCard({ user }: { user: Corvel }) {
  return (
    <button
      type="button"
      className={styles.card}
      onClick={() => navigationEmit({ type: "navigate", routeName: Screens.editProfile })}
    >
      <AccountAvatar user={user} size={55} className={styles.portrait} />
      <span className="grow">
        <b className="one-line">{user.userName}</b>
        <span className="quon">
          {translateText("YOUR_QUON")}:{" "}
          <span className={styles.number}>{formatNumber(user.userNumber ?? "")}</span>
        </span>
        <small>{translateText("EDIT_VIEW_CARD_SCAN")}</small>
      </span>
      <span className={styles.onward}>
        <Icon name="caret-right" size={16} />
      </span>
    </button>
  );
}

/**
 * The text doubles as React's key, so it must not occur twice within one block. The FAQ row stands
 * both among the quick links and under ABOUT, which works because those are separate lists. A
 * click handler can't wait for the promise of `pressRow`, so it is handed to `inBackground`.
 */
function drawRow(row: Row) {
  return (
    <SettingListItem
      key={row.text}
      iconName={row.icon}
      text={translateText(row.text)}
      detail={row.detail}
      showAdded={row.isTicked}
      showRedDot={row.nudges}
      onClick={() => inBackground("Opening a setting", pressRow(row))}
    />
  );
}

export function Setting() {
  const user = useOwnRecord();
  // Hides the row for switching accounts. `rowsFor` asks the lock by plain calls, which can't
  // redraw the page, so a change of mode reaches the other rows when this component draws again.
  const isConcealing = useIsConcealing();
  const leave = useLeave();
  const isFocused = useIsFocused();
  // Empty until the list is mounted, hence the optional call where it is scrolled.
  const list = useRef<HTMLDivElement>(null);
  // A person who is back on this tab has given up adding an account.
  useFocusEffect(endAccountSwitch);
  // The event names the pressed tab and can arrive while another screen is in front, so both are
  // checked before scrolling. Where motion isn't welcome the list jumps instead of gliding.
  useLocalEvent(EListners.tabPress, (tab) => {
    if (tab !== "Settings" || !isFocused) return;
    list.current?.scrollTo({ top: 0, behavior: isMotionWelcome() ? "smooth" : "auto" });
  });

  // Worked out at each drawing and not memoized, because the rows also depend on preferences and
  // the lock, which `user` alone wouldn't reveal as changed.
  const rows = rowsFor(user);
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("SETTINGS")} onBack={leave} />
      <ScrollArea ref={list} data-testid="settingsList">
        <ProfileCard user={user} />
        <VersionUpdateSettingsButton />
        <Block>
          <DoNotDisturbItem />
        </Block>
        {rows.quickLinks.map((row) => (
          <Block key={row.text}>{drawRow(row)}</Block>
        ))}
        <Block title={translateText("SECURITY")}>
          {rows.security.map(drawRow)}
          <TouchIdSettingItem />
          <PinDisableComponent user={user} />
        </Block>
        <Block title={translateText("PRIVACY")}>{rows.privacy.map(drawRow)}</Block>
        <Block title={translateText("APP_SETTINGS")}>{rows.app.map(drawRow)}</Block>
        <Block title={translateText("ABOUT")}>{rows.about.map(drawRow)}</Block>
        <Block title={translateText("SUPPORT")}>{rows.support.map(drawRow)}</Block>
        <Block title={translateText("LOGIN_SECTION")}>
          {!isConcealing && <SwitchAccountItem />}
          <SettingListItem
            destructive
            DontShowArrow
            iconName="Signout"
            text={translateText("SIGN_OUT")}
            onClick={openSignOutModal}
          />
        </Block>
        <VersionLine />
      </ScrollArea>
    </Screen>
  );
}

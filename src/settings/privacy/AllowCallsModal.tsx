/*
 * Lets the person choose who may reach the account in five ways and saves the answers together.
 * Choices gather in local state laid over the stored record, and nothing leaves the page until
 * Save is pressed. Saving sends the choices to the server, then writes them to the own record,
 * inside the wrappers that change the account's settings and tell friends. The page closes only
 * when all of that has succeeded, and a failure keeps the choices for another try.
 */
import { useState } from "react";
import { apiService } from "@/api";
import { failureText } from "@/api/refusalText";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";
import { type Permissions, permissionsIn } from "@/messaging/friends/changes";
import { changeAndTellFriends } from "@/services/session/announce";
import { changeOwnSettings } from "@/services/session/serverCopy";
import { choose } from "@/ui/home/actions/choose";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import type { IconName } from "@/ui/kit/icons/Icon";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useLeave } from "@/ui/shell/navigation/place";
import { ECALLSTATES } from "@/wire/enums";
import { tellNotSaved } from "../page/changeSetting";
import { SettingPage, useShownRecord } from "../page/SettingPage";

const { ALLOW_EVERYONE, ALLOW_CONTACT_REQ, FRIENDS, DISABLED } = ECALLSTATES;

/** Who may, in the words of the page. */
const WHO = {
  EVERYBODY: ALLOW_EVERYONE,
  WHOEVER_ASKS_FIRST: ALLOW_CONTACT_REQ,
  MY_CONTACTS: FRIENDS,
  NOBODY: DISABLED,
} as const;
/**
 * These words are also text keys: the rows pass them to `translateText`, so a new one needs a text
 * of the same name.
 */
type Who = keyof typeof WHO;

/**
 * Leaves out WHOEVER_ASKS_FIRST, which only the row for messages offers.
 */
const USUAL: readonly Who[] = ["EVERYBODY", "MY_CONTACTS", "NOBODY"];

interface PermissionRow {
  name: keyof Permissions;
  text: TextKey;
  icon: IconName;
  /**
   * Limits what can be picked, not what can be shown: a stored value outside this list still gets
   * its word, because `wordFor` searches the whole of `WHO`.
   */
  offers: readonly Who[];
}

const ROWS: readonly PermissionRow[] = [
  { name: "allowCalls", text: "WHO_MAY_CALL", icon: "Call", offers: USUAL },
  { name: "allowVideoCalls", text: "WHO_MAY_VIDEO_CALL", icon: "VideoCall", offers: USUAL },
  {
    name: "allowMessages",
    text: "WHO_MAY_WRITE",
    icon: "Message",
    offers: ["EVERYBODY", "WHOEVER_ASKS_FIRST", "MY_CONTACTS"],
  },
  { name: "allowVoiceNotes", text: "WHO_MAY_SEND_VOICE", icon: "Mic", offers: USUAL },
  { name: "allowGroupsInvitation", text: "WHO_MAY_INVITE", icon: "Participants", offers: USUAL },
];

/**
 * Looks `WHO` up backwards: the value of FRIENDS gives "MY_CONTACTS". A value that is unset or
 * unknown gives undefined, and the row then shows no answer.
 */
const wordFor = (value: ECALLSTATES | undefined) =>
  (Object.keys(WHO) as Who[]).find((who) => WHO[who] === value);

/** The server has another name for `allowGroupsInvitation`. */
function toServer({ allowGroupsInvitation, ...others }: Permissions) {
  // When the invitation row wasn't touched, the spread gets undefined and adds no key, so the
  // server isn't sent an empty setting.
  return { ...others, ...(allowGroupsInvitation && { allowGroupsInvite: allowGroupsInvitation }) };
}

/** Who may call, write to and invite the account. */
export function AllowCallsModal() {
  const leave = useLeave();
  const stored = permissionsIn(useShownRecord());
  // Holds just the rows answered on this page, which is what makes it possible to send those
  // alone.
  const [chosen, setChosen] = useState<Permissions>({});
  const [isSaving, setSaving] = useState(false);
  // The later spread wins, so an unsaved choice hides the stored value.
  const held = { ...stored, ...chosen };
  // Compares values rather than looking for keys in `chosen`: going from FRIENDS to DISABLED and
  // back to FRIENDS turns Save off again.
  const isChanged = ROWS.some(({ name }) => held[name] !== stored[name]);
  // Drops unsaved choices when the privacy settings are synced, so that the rows show the stored
  // record again.
  useLocalEvent(EListners.chatPrivacySynced, () => setChosen({}));

  async function updateToServerValue(): Promise<void> {
    if (isConcealing()) return tellNotSaved();
    // Must be taken before the first await, since the account may change while the requests run.
    const isSameAccount = watchAccount();
    setSaving(true);
    try {
      // The server comes first: if it refuses, the throw skips the write to the own record, and
      // the two don't drift apart.
      const save = async () => {
        // Only what was chosen: another device may have changed the rest.
        await apiService.updateUser(toServer(chosen));
        if (isSameAccount()) await corvelService.set(chosen);
      };
      await changeAndTellFriends(() => changeOwnSettings(save), "chatPrivacyChanged");
      if (isSameAccount()) leave?.();
    } catch (error) {
      logFailure("Saving who may get in touch", error);
      // The failure is logged in any case, but shown only while the account that pressed Save is
      // still the current one.
      if (isSameAccount()) alertService.show(failureText(error));
    } finally {
      setSaving(false);
    }
  }

  async function choosePermission({ name, text, offers }: PermissionRow): Promise<void> {
    // Marks the answer the row shows now, including one not saved yet.
    const setting = { title: translateText(text), current: wordFor(held[name]) };
    const who = await choose(offers, setting);
    // Closing the list without an answer changes nothing. The updater form builds on the latest
    // choices, not on those from before the wait.
    if (who) setChosen((mine) => ({ ...mine, [name]: WHO[who] }));
  }

  // The spinner takes the button's place, so a second save can't be started during the first.
  const action = isSaving ? (
    <ActivityIndicator />
  ) : (
    <TextButton disabled={!isChanged} onClick={updateToServerValue}>
      {translateText("SAVE")}
    </TextButton>
  );
  return (
    <SettingPage title="MANAGE_ACCESS" icon="WhoCanContactYou" action={action}>
      <Block note={translateText("WHO_MAY_EXPLAINED")}>
        {ROWS.map((row) => {
          const word = wordFor(held[row.name]);
          return (
            <SettingListItem
              key={row.name}
              iconName={row.icon}
              text={translateText(row.text)}
              value={word && translateText(word)}
              onClick={() => void choosePermission(row)}
            />
          );
        })}
      </Block>
    </SettingPage>
  );
}

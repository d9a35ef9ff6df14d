/*
 * Applies the feature flags that the server sends. `applyFeatureFlag` parses a payload and hands
 * it to the rules of its event, which store an access list, save a preference or act at once.
 * Access lists live twice: in `globalState` for the running app, and as text in
 * `prefs.featureLists`, from which `recallFeatureLists` fills the former after a start. Names
 * should pass `isFeatureFlagEvent` first, since an unknown one has no rules to run.
 */
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { isListed } from "@/core/helpers/lists";
import { type Pref, prefs } from "@/core/prefs";
import {
  FEATURE_FIELDS,
  type FeatureAccessList,
  type FeatureField,
} from "@/core/state/featureLists";
import { supportTeam } from "@/core/state/supportTeam";
import { dbService } from "@/db";
import { ESpecialAccessTypes } from "@/wire/enums";
import {
  type FeatureAccessFlag,
  type FeatureFlagEvent,
  featureAccessFlagShape,
} from "@/wire/socket/featureFlags";
import { transportPorts as ports } from "../ports";
import { forgetConfiguration } from "./heldConfiguration";

type Rule = (flag: FeatureAccessFlag) => unknown;

/**
 * An empty list and no list differ: a restriction without numbers gives `[]`, which admits nobody,
 * while another status gives `undefined`, which the rules ignore.
 */
function restrictedTo({ status, numbers }: FeatureAccessFlag): FeatureAccessList | undefined {
  return status === "restricted" ? (numbers ?? []) : undefined;
}

/**
 * The fields that a start recalls. One that `keep` saves but that is missing here would not come
 * back.
 */
const FIELDS: readonly FeatureField[] = [
  ...Object.values(FEATURE_FIELDS),
  "specialAccessNumbers",
  "specialAccessAwsRestriction",
  "specialAccessAwsCountryRestriction",
];

/**
 * The saved form is text: `["1", "2"]` becomes `1,2`. The earlier lists are spread first, so that
 * only this field is replaced.
 */
function keep(field: FeatureField, list: FeatureAccessList): void {
  globalState[field] = list;
  prefs.featureLists.set({ ...prefs.featureLists.get(), [field]: String(list) });
}

/** Until the server speaks, its last word holds: a start may come long before a connection. */
export function recallFeatureLists(): void {
  const kept = prefs.featureLists.get();
  for (const field of FIELDS) {
    // A field that was never saved keeps its present value. Recalled lists are strings, whereas
    // fresh ones may be arrays, so readers of `globalState` meet both.
    if (field in kept) globalState[field] = String(kept[field]);
  }
}

/** Takes a number out of every list that this phone keeps. */
export function forgetInFeatureLists(account: string): void {
  // The saved lists are about to differ from what the server sent, so its digest mustn't be named
  // as held at the next connection.
  forgetConfiguration();
  const kept = Object.entries(prefs.featureLists.get()).map(([field, list]) => {
    // Whole numbers are compared: taking `12` out of `12,123` leaves `123`. A saved status word is
    // no number and passes unchanged.
    const others = String(list)
      .split(",")
      .filter((number) => number !== account);
    return [field, others.join()];
  });
  prefs.featureLists.set(Object.fromEntries(kept));
}

/** On for all, for none, or for a list. */
function switches(field: FeatureField): Rule {
  return (flag) => {
    const { status } = flag;
    // These two statuses are stored as the word itself in place of a list. An unknown status ends
    // as `undefined` below, and the last list stands.
    const isForAll = status === ESpecialAccessTypes.GLOBAL || status === ESpecialAccessTypes.OFF;
    const list = isForAll ? status : restrictedTo(flag);
    if (list !== undefined) keep(field, list);
  };
}

/** For features that the server switches only by a list. */
function onList(use: (list: FeatureAccessList) => unknown): Rule {
  return (flag) => {
    const list = restrictedTo(flag);
    return list === undefined ? undefined : use(list);
  };
}

const saves = (pref: Pref<string>) => onList((list) => pref.set(`${list}`));
/**
 * Looks at the account signed in when the flag arrives. A later list without that account undoes
 * nothing.
 */
const ifListed = (act: () => unknown) =>
  onList((list) => isListed(list, currentUserNumber()) && act());

/**
 * An event and its field may differ in name, as `specialAccessYarvoStickersV2` and
 * `specialAccessYarvoStickers` do. Where a second rule follows `switches`, order matters:
 * `globalState` must hold the new list before the port or the listeners read it.
 */
const RULES: Record<FeatureFlagEvent, readonly Rule[]> = {
  specialAccess: [switches("specialAccessNumbers")],
  specialAccessEmojiAnimated: [switches("specialAccessEmojiAnimated")],
  specialAccessReaction: [switches("specialAccessReaction")],
  specialAccessAllowDownloadMedia: [switches("specialAccessAllowDownloadMedia")],
  specialAccessAwsRestriction: [switches("specialAccessAwsRestriction")],
  specialAccessAwsCountryRestriction: [switches("specialAccessAwsCountryRestriction")],
  specialAccessGroupCallNumbers: [switches("specialAccessGroupCallNumbers")],
  specialAccessYarvoVoiceChanger: [switches("specialAccessYarvoVoiceChanger")],
  specialAccessYarvoStickersV2: [switches("specialAccessYarvoStickers")],
  specialAccessYarvoSaveToVemmo: [switches("specialAccessYarvoSaveToVemmo")],
  specialAccessYarvoNewCalling: [switches("specialAccessYarvoNewCalling")],
  specialAccessYarvoSpecialCallingLimitations: [
    switches("specialAccessYarvoSpecialCallingLimitations"),
  ],
  specialAccessYarvoViewOnce: [switches("specialAccessYarvoViewOnce")],
  specialAccessYarvoyarvobackup: [switches("specialAccessYarvoyarvobackup")],
  specialAccessYarvoScreenShotBlock: [
    switches("specialAccessYarvoScreenShotBlock"),
    () => ports.applyAndroidScreenShotBlockAccess(),
  ],
  specialAccessYarvoGroupTimer: [
    switches("specialAccessYarvoGroupTimer"),
    () => emitLocalEvent(EListners.groupTimerAccessChanged),
  ],

  specialAccessYarvoSupportNumbers: [
    saves(prefs.SUPPORT_TEAM_QUONS),
    // “Contact us” leads to them from now on, and that chat mustn't warn of a stranger.
    onList((list) => {
      supportTeam.set(`${list}`);
    }),
  ],
  specialAccessYarvoLimitActions: [saves(prefs.specialAccessYarvoLimitActions)],
  specialAccessYarvoDisableScreenShotMessage: [saves(prefs.SCREEN_SHOT_MESSAGE_DISABLED)],
  specialAccessYarvoSyncFeature: [onList((list) => keep("yarvoSyncFeatureAccess", list))],

  specialAccessScreenShotDisabled: [ifListed(() => ports.setAndroidScreenSecure(false, true))],
  specialAccessYarvoMessagesRestoreFromBackup: [
    ifListed(() => dbService.recoverMessagesIfNeeded()),
  ],
};

export function isFeatureFlagEvent(eventName: string): eventName is FeatureFlagEvent {
  // Only own keys count, so an inherited name such as `constructor` isn't taken for an event.
  return Object.hasOwn(RULES, eventName);
}

export async function applyFeatureFlag(event: FeatureFlagEvent, payload: unknown): Promise<void> {
  // A payload of the wrong shape rejects here, before any rule has changed something.
  const flag = featureAccessFlagShape.parse(payload);
  // The rules are called in their listed order, but asynchronous ones aren't waited for before the
  // next is called.
  await Promise.all(RULES[event].map((rule) => rule(flag)));
}

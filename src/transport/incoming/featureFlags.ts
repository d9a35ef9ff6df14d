import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { isListed } from "@/core/helpers/lists";
import { type Pref, prefs } from "@/core/prefs";
import type { FeatureAccessList, FeatureField } from "@/core/state/featureLists";
import { dbService } from "@/db";
import { ESpecialAccessTypes } from "@/wire/enums";
import {
  type FeatureAccessFlag,
  type FeatureFlagEvent,
  featureAccessFlagShape,
} from "@/wire/socket/featureFlags";
import { transportPorts as ports } from "../ports";

type Rule = (flag: FeatureAccessFlag) => unknown;

function restrictedTo({ status, numbers }: FeatureAccessFlag): FeatureAccessList | undefined {
  return status === "restricted" ? (numbers ?? []) : undefined;
}

/** On for all, for none, or for a list. */
function switches(field: FeatureField): Rule {
  return (flag) => {
    const { status } = flag;
    const isForAll = status === ESpecialAccessTypes.GLOBAL || status === ESpecialAccessTypes.OFF;
    globalState[field] = isForAll ? status : (restrictedTo(flag) ?? globalState[field]);
  };
}

/** Only a list does anything. */
function onList(use: (list: FeatureAccessList) => unknown): Rule {
  return (flag) => {
    const list = restrictedTo(flag);
    return list === undefined ? undefined : use(list);
  };
}

const saves = (pref: Pref<string>) => onList((list) => pref.set(`${list}`));
const ifListed = (act: () => unknown) =>
  onList((list) => isListed(list, currentUserNumber()) && act());
const stored = (field: FeatureField & keyof typeof prefs): Rule[] => [
  switches(field),
  saves(prefs[field]),
];

const RULES: Record<FeatureFlagEvent, readonly Rule[]> = {
  specialAccess: [switches("specialAccessNumbers")],
  specialAccessEmojiAnimated: [switches("specialAccessEmojiAnimated")],
  specialAccessReaction: [switches("specialAccessReaction")],
  specialAccessAllowDownloadMedia: [switches("specialAccessAllowDownloadMedia")],
  specialAccessAwsRestriction: [switches("specialAccessAwsRestriction")],
  specialAccessAwsCountryRestriction: [switches("specialAccessAwsCountryRestriction")],
  specialAccessGroupCallNumbers: stored("specialAccessGroupCallNumbers"),
  specialAccessYarvoVoiceChanger: stored("specialAccessYarvoVoiceChanger"),
  specialAccessYarvoStickersV2: stored("specialAccessYarvoStickers"),
  specialAccessYarvoSaveToVemmo: stored("specialAccessYarvoSaveToVemmo"),
  specialAccessYarvoNewCalling: stored("specialAccessYarvoNewCalling"),
  specialAccessYarvoSpecialCallingLimitations: stored(
    "specialAccessYarvoSpecialCallingLimitations",
  ),
  specialAccessYarvoViewOnce: stored("specialAccessYarvoViewOnce"),
  specialAccessYarvoyarvobackup: stored("specialAccessYarvoyarvobackup"),
  specialAccessYarvoScreenShotBlock: [
    ...stored("specialAccessYarvoScreenShotBlock"),
    () => ports.applyAndroidScreenShotBlockAccess(),
  ],
  specialAccessYarvoGroupTimer: [
    ...stored("specialAccessYarvoGroupTimer"),
    () => emitLocalEvent(EListners.groupTimerAccessChanged),
  ],

  specialAccessYarvoSupportNumbers: [saves(prefs.SUPPORT_TEAM_QUONS)],
  specialAccessYarvoLimitActions: [saves(prefs.specialAccessYarvoLimitActions)],
  specialAccessYarvoDisableScreenShotMessage: [saves(prefs.SCREEN_SHOT_MESSAGE_DISABLED)],
  specialAccessYarvoSyncFeature: [
    saves(prefs.specialAccessYarvoSyncFeature),
    onList((list) => {
      globalState.yarvoSyncFeatureAccess = list;
    }),
  ],

  specialAccessScreenShotDisabled: [ifListed(() => ports.setAndroidScreenSecure(false, true))],
  specialAccessYarvoMessagesRestoreFromBackup: [
    ifListed(() => dbService.recoverMessagesIfNeeded()),
  ],
};

export function isFeatureFlagEvent(eventName: string): eventName is FeatureFlagEvent {
  return Object.hasOwn(RULES, eventName);
}

export async function applyFeatureFlag(event: FeatureFlagEvent, payload: unknown): Promise<void> {
  const flag = featureAccessFlagShape.parse(payload);
  await Promise.all(RULES[event].map((rule) => rule(flag)));
}

/*
 * Maps the roles of buttons and texts to a colour for each theme. The table is put together on
 * load from two palettes, and `getTypeColor` picks the side of the running theme at each call.
 */
import { enumeration, type ValueOf } from "@/wire/enumeration";
import { globalState } from "../globalState";
import { isKeyOf } from "./isKeyOf";
import { forTheme } from "./themeName";

export const EDarkAppColors = {
  lightGray: "#E4E4E4",
  darkGray: "#AAAAAA",
  white: "#FFFFFF",
  Blue: "#96a2f6",
  Primary: "#1A5691",
  yellow: "#ECDA54",
  green: "#5CB15C",
  darkPlaceHolder: "#AAAAAA",
  transparent: "transparent",
} as const;

export const ELightAppColors = {
  white: "#FFFFFF",
  black: "#000000",
  lightPlaceHolder: "#606060",
  transparent: "transparent",
  green: "#4EC44E",
  recoverItemBacground: "#EEEEEE",
  avatarBlue: "#1A5691",
} as const;

const ACTION = "#3E39DF";
/**
 * These are palettes, not themes: a role's light side may well use a `dark` colour, as
 * `quickGuide` does with `dark.Primary`.
 */
const [dark, light] = [EDarkAppColors, ELightAppColors];
const FOREGROUND = { dark: dark.white, light: light.black };
const both = (color: string) => ({ dark: color, light: color });

/**
 * `emptyMessageModalText` copies its colour from `globalState` when the module loads, so a later
 * change there doesn't reach it.
 */
const ROLES = {
  RecoveryAppButtonBackGround: { dark: dark.Primary, light: light.black },
  PlaceHolderColor: { dark: dark.darkPlaceHolder, light: light.lightPlaceHolder },
  RecoveryAppButtonTextColor: both(dark.white),
  AppTextColor: FOREGROUND,
  AppButtonBackGroundColor: both(ACTION),
  Forgot: both(dark.Blue),
  backButtonColor: FOREGROUND,
  orSelectAnotherNumber: { dark: dark.Blue, light: dark.Primary },
  TermsPrivacyPloicy: FOREGROUND,
  CodeInput: FOREGROUND,
  Skip: both(dark.Blue),
  AppButtonTextColor: both(dark.white),
  quickGuide: { dark: dark.Blue, light: dark.Primary },
  emptyMessageAppButton: { dark: light.transparent, light: dark.Primary },
  emptyMessageAppButtonText: { dark: dark.Blue, light: dark.white },
  emptyMessageModalText: both(globalState.colors.primaryReverse),
  setUpAccountRecoveryBackground: { dark: dark.transparent, light: light.recoverItemBacground },
  SecurityQuestionsTextColor: { dark: dark.darkPlaceHolder, light: light.black },
  RegisterScreens: { dark: "#006EFF", light: light.avatarBlue },
};

/**
 * The role names come from the table itself, so a new role needs no second entry. The filter
 * removes none; it narrows the strings to the table's keys for the type below.
 */
export const EButtonType = enumeration(
  ...Object.keys(ROLES).filter((role) => isKeyOf(ROLES, role)),
);
export type EButtonType = ValueOf<typeof EButtonType>;

/** The colour of a role in the running theme; the action colour for one that isn't listed. */
export function getTypeColor(role: string): string {
  // An inherited name such as "toString" gets the action colour too, so a string always comes
  // back.
  return isKeyOf(ROLES, role) ? forTheme<string>(globalState.theme, ROLES[role]) : ACTION;
}

export const typeColorHelper = { getTypeColor };

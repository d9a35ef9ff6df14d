/*
 * Keeps the app's named gradients for both themes and hands out the stops that fit the running
 * one. The theme is read at each call, so nothing here depends on when the module was loaded.
 */
import { globalState } from "../globalState";
import { isKeyOf } from "./isKeyOf";
import { forTheme } from "./themeName";

/**
 * For gradients that don't change with the theme. Both sides hold the very same array, so changing
 * one in place would change the other.
 */
const both = (...stops: string[]) => ({ dark: stops, light: stops });

/**
 * The number of stops may differ between a gradient's two themes: `groupGradientColor` has three
 * in the dark and two in the light. Positions laid beside the stops have to follow the length of
 * the result.
 */
const GRADIENTS = {
  primary: { dark: ["#1A5691", "#1A5691"], light: ["#4038E8", "#4038E8"] },
  scheduled: both("#0A62C1", "black"),
  my_chat: both("#0a62c114", "#0a62c114"),
  other_chat: both("#535353", "#535353"),
  other_Secondary_chat: { dark: ["#3b3b3b", "#3b3b3b"], light: ["#535353", "#535353"] },
  primaryGradient: both("#1A5691", "#1A5691"),
  secondaryGradient: both("#154779", "#154779"),
  primaryGradient2: both("#1A5691", "#5F89B2", "#5F89B2"),
  singleGrey: both("#bbb", "#bbb"),
  flash: both("#EFB413", "#DC8503"),
  bubble: both("#1FA716", "#296E24"),
  primaryReverese: both("#0070B7", "#38ACE2"),
  justBlack: both("#000", "#000"),
  yellow: both("#ECDA54", "#ECDA54"),
  Green: both("#2E6B2E", "#5CB15C"),
  directMsgColor: { dark: ["rgb(7,7,7)", "rgb(7,7,7)"], light: ["#DBDBDB", "#EFEFEF"] },
  red: both("#FF5D5D", "#FF5D5D"),
  darkGreyColor: both("#3E3E3E", "#3E3E3E"),
  golden: both("#AA771C", "#BF953F"),
  groupChatColor: both("#1C2630", "#1C2630"),
  groupGradientColor: {
    dark: ["rgba(0, 0, 0, 0)", "rgba(16, 57, 99, 0.2)", "#103963"],
    light: ["#fff", "#C6DCF3"],
  },
  groupHeaderColor: { dark: ["#3d6b9b", "#000b16"], light: ["#C6DCF3", "#fff"] },
  chatHeaderColor: {
    dark: ["#101010", "#101010"],
    light: ["#F6F8FA", "#E5EEFA", "#E5EEFA", "#F6F8FA"],
  },
  mainScreenGradient: {
    dark: ["#001C3E", ...Array<string>(7).fill("#000")],
    light: ["#CEE3FF", "#F8FAFD", ...Array<string>(6).fill("#FFFFFF")],
  },
  homeFooterGradient: { dark: ["#001C3E", "#000710"], light: ["#CEE3FF", "#F8FAFD"] },
  appHeaderGradient: { dark: ["#001C3E", "#001124", "#000"], light: ["#CEE3FF", "#FFFFFF"] },
  boxGradient: {
    dark: ["#001C3E", "#001124", "#001124"],
    light: ["#CEE3FF", "#E0EEFF", "#E0EEFF"],
  },
};

/** The stops of a named gradient in the running theme, first stop first. */
export function colors(name: string): readonly string[] | undefined {
  // An unknown or inherited name gives `undefined`, which the caller has to handle.
  return isKeyOf(GRADIENTS, name) ? forTheme(globalState.theme, GRADIENTS[name]) : undefined;
}

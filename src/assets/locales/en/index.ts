/*
 * Merges the imported area tables into one flat, read-only lookup, so a text is found by its key
 * alone, without naming its area. A new table must be both imported and listed in `tables`, since
 * that list feeds the merge as well as the type of the keys. The control and core tables are not
 * in the list, so their keys are not on `en`. Object.assign copies from left to right: if two
 * tables held the same key, the later one would silently win.
 */
import { actions } from "./actions";
import { agreement } from "./agreement";
import { api } from "./api";
import { atStart } from "./atStart";
import { backup } from "./backup";
import { bubbles } from "./bubbles";
import { callScreens } from "./callScreens";
import { calls } from "./calls";
import { camera } from "./camera";
import { chat } from "./chat";
import { composer } from "./composer";
import { contactProfile } from "./contactProfile";
import { contacts } from "./contacts";
import { credentials } from "./credentials";
import { documents } from "./documents";
import { groupChat } from "./groupChat";
import { groupDetails } from "./groupDetails";
import { groupMembers } from "./groupMembers";
import { guides } from "./guides";
import { help } from "./help";
import { home } from "./home";
import { homeExtras } from "./homeExtras";
import { linking } from "./linking";
import { messaging } from "./messaging";
import { notices } from "./notices";
import { notifications } from "./notifications";
import { ownProfile } from "./ownProfile";
import { pictures } from "./pictures";
import { preview } from "./preview";
import { privacy } from "./privacy";
import { qr } from "./qr";
import { recovery } from "./recovery";
import { screenshots } from "./screenshots";
import { security } from "./security";
import { services } from "./services";
import { settingPages } from "./settingPages";
import { settings } from "./settings";
import { share } from "./share";
import { signin } from "./signin";
import { signup } from "./signup";
import { stickers } from "./stickers";
import { transfer } from "./transfer";
import { voice } from "./voice";
import { wallpapers } from "./wallpapers";

/** One table for each area of the app; a key stands in exactly one of them. */
const tables = [
  atStart,
  actions,
  agreement,
  api,
  backup,
  bubbles,
  callScreens,
  calls,
  camera,
  chat,
  composer,
  contactProfile,
  contacts,
  credentials,
  documents,
  groupChat,
  groupDetails,
  groupMembers,
  guides,
  help,
  home,
  homeExtras,
  linking,
  messaging,
  notices,
  notifications,
  ownProfile,
  pictures,
  preview,
  privacy,
  qr,
  recovery,
  screenshots,
  security,
  services,
  settingPages,
  settings,
  share,
  signin,
  signup,
  stickers,
  transfer,
  voice,
  wallpapers,
] as const;

/**
 * The conditional makes TypeScript take the union of tables one member at a time and join their
 * keys. A plain `keyof` on the union would keep only keys shared by every table: for { A } | { B }
 * it gives never, while this gives "A" | "B". It relies on `tables` being `as const`, which keeps
 * each table's own type at its position. The annotation on `en` matters as well, because
 * Object.assign with this many sources is typed as returning any; without it a misspelled key
 * would compile.
 */
type KeyOf<Table> = Table extends unknown ? keyof Table : never;

/** Spread into a literal, so many texts take a browser ten times as long. */
export const en: Readonly<Record<KeyOf<(typeof tables)[number]>, string>> = Object.assign(
  {},
  ...tables,
);

import { agreement } from "./agreement";
import { api } from "./api";
import { boot } from "./boot";
import { bubbles } from "./bubbles";
import { callScreens } from "./callScreens";
import { common } from "./common";
import { composer } from "./composer";
import { contactProfile } from "./contactProfile";
import { contacts } from "./contacts";
import { control } from "./control";
import { core } from "./core";
import { groupDetails } from "./groupDetails";
import { groupMembers } from "./groupMembers";
import { guides } from "./guides";
import { help } from "./help";
import { home } from "./home";
import { kit } from "./kit";
import { messaging } from "./messaging";
import { notifications } from "./notifications";
import { services } from "./services";
import { settings } from "./settings";
import { shell } from "./shell";
import { signup } from "./signup";
import { wallpapers } from "./wallpapers";

/** What the start page and the shell may show. All other areas come with the engines. */
export const atStart = {
  ...agreement,
  ...api,
  ...boot,
  ...bubbles,
  ...callScreens,
  ...common,
  ...composer,
  ...contactProfile,
  ...contacts,
  ...control,
  ...core,
  ...groupDetails,
  ...groupMembers,
  ...guides,
  ...help,
  ...home,
  ...kit,
  ...messaging,
  ...notifications,
  ...services,
  ...settings,
  ...shell,
  ...signup,
  ...wallpapers,
};

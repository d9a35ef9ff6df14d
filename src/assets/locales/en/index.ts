import { actions } from "./actions";
import { agreement } from "./agreement";
import { api } from "./api";
import { backup } from "./backup";
import { bubbles } from "./bubbles";
import { callScreens } from "./callScreens";
import { calls } from "./calls";
import { camera } from "./camera";
import { chat } from "./chat";
import { common } from "./common";
import { composer } from "./composer";
import { contactProfile } from "./contactProfile";
import { contacts } from "./contacts";
import { control } from "./control";
import { core } from "./core";
import { credentials } from "./credentials";
import { documents } from "./documents";
import { groupChat } from "./groupChat";
import { groupDetails } from "./groupDetails";
import { groupMembers } from "./groupMembers";
import { guides } from "./guides";
import { help } from "./help";
import { home } from "./home";
import { homeExtras } from "./homeExtras";
import { kit } from "./kit";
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
import { shell } from "./shell";
import { signin } from "./signin";
import { signup } from "./signup";
import { stickers } from "./stickers";
import { transfer } from "./transfer";
import { voice } from "./voice";
import { wallpapers } from "./wallpapers";

/** One table for each area of the app; a key stands in exactly one of them. */
export const en = {
  ...actions,
  ...agreement,
  ...api,
  ...backup,
  ...camera,
  ...calls,
  ...callScreens,
  ...chat,
  ...bubbles,
  ...common,
  ...composer,
  ...contactProfile,
  ...contacts,
  ...control,
  ...core,
  ...credentials,
  ...documents,
  ...groupChat,
  ...groupDetails,
  ...groupMembers,
  ...guides,
  ...help,
  ...home,
  ...homeExtras,
  ...kit,
  ...linking,
  ...preview,
  ...notices,
  ...notifications,
  ...ownProfile,
  ...pictures,
  ...privacy,
  ...qr,
  ...screenshots,
  ...services,
  ...recovery,
  ...security,
  ...messaging,
  ...settings,
  ...settingPages,
  ...share,
  ...shell,
  ...signin,
  ...signup,
  ...stickers,
  ...transfer,
  ...voice,
  ...wallpapers,
};

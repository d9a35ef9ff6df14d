import { actions } from "./actions";
import { atStart } from "./atStart";
import { backup } from "./backup";
import { calls } from "./calls";
import { camera } from "./camera";
import { chat } from "./chat";
import { credentials } from "./credentials";
import { documents } from "./documents";
import { groupChat } from "./groupChat";
import { homeExtras } from "./homeExtras";
import { linking } from "./linking";
import { notices } from "./notices";
import { ownProfile } from "./ownProfile";
import { pictures } from "./pictures";
import { preview } from "./preview";
import { privacy } from "./privacy";
import { qr } from "./qr";
import { recovery } from "./recovery";
import { screenshots } from "./screenshots";
import { security } from "./security";
import { settingPages } from "./settingPages";
import { share } from "./share";
import { signin } from "./signin";
import { stickers } from "./stickers";
import { transfer } from "./transfer";
import { voice } from "./voice";

/** One table for each area of the app; a key stands in exactly one of them. */
export const en = {
  ...atStart,
  ...actions,
  ...backup,
  ...calls,
  ...camera,
  ...chat,
  ...credentials,
  ...documents,
  ...groupChat,
  ...homeExtras,
  ...linking,
  ...notices,
  ...ownProfile,
  ...pictures,
  ...preview,
  ...privacy,
  ...qr,
  ...recovery,
  ...screenshots,
  ...security,
  ...settingPages,
  ...share,
  ...signin,
  ...stickers,
  ...transfer,
  ...voice,
};

import { actions } from "./actions";
import { agreement } from "./agreement";
import { api } from "./api";
import { bubbles } from "./bubbles";
import { callScreens } from "./callScreens";
import { calls } from "./calls";
import { chat } from "./chat";
import { common } from "./common";
import { composer } from "./composer";
import { contacts } from "./contacts";
import { control } from "./control";
import { core } from "./core";
import { documents } from "./documents";
import { home } from "./home";
import { homeExtras } from "./homeExtras";
import { kit } from "./kit";
import { messaging } from "./messaging";
import { pictures } from "./pictures";
import { preview } from "./preview";
import { privacy } from "./privacy";
import { security } from "./security";
import { services } from "./services";
import { settings } from "./settings";
import { share } from "./share";
import { shell } from "./shell";
import { signin } from "./signin";
import { signup } from "./signup";
import { transfer } from "./transfer";
import { voice } from "./voice";

/** One table for each area of the app; a key stands in exactly one of them. */
export const en = {
  ...actions,
  ...agreement,
  ...api,
  ...calls,
  ...callScreens,
  ...chat,
  ...bubbles,
  ...common,
  ...composer,
  ...contacts,
  ...control,
  ...core,
  ...documents,
  ...home,
  ...homeExtras,
  ...kit,
  ...preview,
  ...pictures,
  ...privacy,
  ...services,
  ...security,
  ...messaging,
  ...settings,
  ...share,
  ...shell,
  ...signin,
  ...signup,
  ...transfer,
  ...voice,
};

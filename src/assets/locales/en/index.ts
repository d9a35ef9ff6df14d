import { agreement } from "./agreement";
import { api } from "./api";
import { bubbles } from "./bubbles";
import { chat } from "./chat";
import { common } from "./common";
import { composer } from "./composer";
import { contacts } from "./contacts";
import { control } from "./control";
import { core } from "./core";
import { home } from "./home";
import { kit } from "./kit";
import { messaging } from "./messaging";
import { security } from "./security";
import { services } from "./services";
import { shell } from "./shell";
import { signin } from "./signin";
import { signup } from "./signup";

/** One table for each area of the app; a key stands in exactly one of them. */
export const en = {
  ...agreement,
  ...api,
  ...chat,
  ...bubbles,
  ...common,
  ...composer,
  ...contacts,
  ...control,
  ...core,
  ...home,
  ...kit,
  ...services,
  ...security,
  ...messaging,
  ...shell,
  ...signin,
  ...signup,
};

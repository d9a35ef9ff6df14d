import { api } from "./api";
import { common } from "./common";
import { core } from "./core";
import { kit } from "./kit";

/** One table for each area of the app; a key stands in exactly one of them. */
export const en = {
  ...api,
  ...common,
  ...core,
  ...kit,
};

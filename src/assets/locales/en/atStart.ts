import { boot } from "./boot";
import { common } from "./common";
import { control } from "./control";
import { core } from "./core";
import { kit } from "./kit";
import { shell } from "./shell";

/**
 * What the start page and the shell may show. All other areas come with the engines: no module may read a
 * text of theirs while it loads.
 */
export const atStart = {
  ...boot,
  ...common,
  ...control,
  ...core,
  ...kit,
  ...shell,
};

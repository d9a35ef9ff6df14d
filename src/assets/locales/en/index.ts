import { common } from "./common";

/** One table for each area of the app; a key stands in exactly one of them. */
export const en = {
  ...common,
};

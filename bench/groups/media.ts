/*
 * Measures transfers, photo and list one after the other and joins their figures into one array.
 */
import type { Measure } from "../figure";
import { measureList } from "./media.list";
import { measurePhoto } from "./media.photo";
import { measureTransfers } from "./media.transfer";

export const measure: Measure = async () => [
  ...(await measureTransfers()),
  ...(await measurePhoto()),
  ...(await measureList()),
];

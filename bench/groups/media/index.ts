/*
 * Runs the transfer, photo and list measurements one after another and joins their figures.
 */
import type { Measure } from "../../figure";
import { measureList } from "./list";
import { measurePhoto } from "./photo";
import { measureTransfers } from "./transfer";

export const measure: Measure = async () => [
  ...(await measureTransfers()),
  ...(await measurePhoto()),
  ...(await measureList()),
];

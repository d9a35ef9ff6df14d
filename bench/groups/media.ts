import type { Measure } from "../figure";
import { measureTransfers } from "./media.transfer";

export const measure: Measure = measureTransfers;

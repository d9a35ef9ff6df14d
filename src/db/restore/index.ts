/*
 * Merges the backup inserts and the linked-device functions into one object.
 */
import * as inserts from "./inserts";
import * as linked from "./linked";

export const restoreOperations = { ...inserts, ...linked };

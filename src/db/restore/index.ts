import * as inserts from "./inserts";

export const restoreOperations = { ...inserts };

import * as keys from "./keys";
import * as notes from "./notes";
import * as reports from "./reports";

export const groupOperations = { ...keys, ...notes, ...reports };

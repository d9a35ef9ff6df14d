import * as keys from "./keys";
import * as notes from "./notes";
import * as reports from "./reports";

const { membersWith, RECEIVED, ...reportOperations } = reports;

export const groupOperations = { ...keys, ...notes, ...reportOperations };

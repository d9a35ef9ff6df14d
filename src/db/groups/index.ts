/*
 * Joins the groups' keys, notes and reports, leaving out three exports of the reports.
 */
import * as keys from "./keys";
import * as notes from "./notes";
import * as reports from "./reports";

const { membersWith, RECEIVED, HAS_MISSING_RECIPIENTS, ...reportOperations } = reports;

export const groupOperations = { ...keys, ...notes, ...reportOperations };

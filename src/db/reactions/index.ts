/*
 * Merges the reaction queries and the one-time copy into one object.
 */
import { migrateReactionsToTable } from "./migration";
import * as reactions from "./reactions";

export const reactionOperations = { ...reactions, migrateReactionsToTable };

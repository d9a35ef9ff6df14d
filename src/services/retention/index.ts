/*
 * Gathers the retention functions in one object.
 */
import { turnOffSelfDestruction } from "@/core/corvel/accountSettings";
import { deleteAllLogs } from "../callLogs/deletion";
import * as deadline from "../erasing/deadline";
import { noteErasureOwed, setBackupPurger } from "../erasing/erase";
import * as deletedAccount from "./deletedAccount";
import * as purge from "./purge";
import * as selfDestruct from "./selfDestruct";

/**
 * Takes `tellAllFriends` out, so that the object below doesn't offer it; the module's other
 * exports pass through.
 */
const { tellAllFriends, ...deletedAccountOperations } = deletedAccount;

export const retentionOperations = {
  deleteAllLogs,
  noteErasureOwed,
  setBackupPurger,
  turnOffSelfDestruction,
  ...deadline,
  ...purge,
  ...selfDestruct,
  ...deletedAccountOperations,
};

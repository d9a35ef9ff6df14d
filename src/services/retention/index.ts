import { turnOffSelfDestruction } from "@/core/accountSettings";
import { deleteAllLogs } from "./callLogs";
import * as deletedAccount from "./deletedAccount";
import { setBackupPurger } from "./erase";
import * as purge from "./purge";
import * as selfDestruct from "./selfDestruct";

export const retentionOperations = {
  deleteAllLogs,
  setBackupPurger,
  turnOffSelfDestruction,
  ...purge,
  ...selfDestruct,
  ...deletedAccount,
};

import { turnOffSelfDestruction } from "@/core/corvel/accountSettings";
import { deleteAllLogs } from "../callLogs/deletion";
import * as deadline from "./deadline";
import * as deletedAccount from "./deletedAccount";
import { noteErasureOwed, setBackupPurger } from "./erase";
import * as purge from "./purge";
import * as selfDestruct from "./selfDestruct";

export const retentionOperations = {
  deleteAllLogs,
  noteErasureOwed,
  setBackupPurger,
  turnOffSelfDestruction,
  ...deadline,
  ...purge,
  ...selfDestruct,
  ...deletedAccount,
};

import { getCallLogsAndStoreToDb } from "./callHistory";
import { proceedUser } from "./completeLogin";
import * as connect from "./connect";
import * as devices from "./devices";
import * as deviceToken from "./deviceToken";
import * as rememberedList from "./rememberedList";
import { signoutProcess } from "./signOut";
import { switchUserWithoutKeyChange } from "./switchAccount";

export const sessionOperations = {
  getCallLogsAndStoreToDb,
  proceedUser,
  signoutProcess,
  switchUserWithoutKeyChange,
  ...connect,
  ...devices,
  ...deviceToken,
  ...rememberedList,
};

/*
 * Gathers the session's functions into one object. Three modules are spread whole, so whatever
 * they export joins it, and a later spread wins over an equal name.
 */
import { getCallLogsAndStoreToDb } from "./callHistory";
import { proceedUser } from "./completeLogin";
import * as connect from "./connect";
import { navigateToDeviceBlocked } from "./deviceBlocked";
import * as devices from "./devices";
import * as rememberedList from "./rememberedList";
import { signoutProcess } from "./signOut";
import { switchUserWithoutKeyChange } from "./switchAccount";

export const sessionOperations = {
  getCallLogsAndStoreToDb,
  navigateToDeviceBlocked,
  proceedUser,
  signoutProcess,
  switchUserWithoutKeyChange,
  ...connect,
  ...devices,
  ...rememberedList,
};

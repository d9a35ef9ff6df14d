/*
 * Merges the account modules' exports into one object; where two share a name, the one spread
 * later replaces the earlier one.
 */
import * as currentUser from "../settings/currentUser";
import { reopenAccount } from "./closing";
import * as devices from "./devices";
import * as erase from "./erase";
import * as lockouts from "./lockouts";
import * as remembered from "./remembered";
import * as seen from "./seen";
import * as users from "./users";

export const accountOperations = {
  ...users,
  ...currentUser,
  ...remembered,
  ...seen,
  ...lockouts,
  ...devices,
  ...erase,
  reopenAccount,
};

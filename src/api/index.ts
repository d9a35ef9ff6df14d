import * as account from "./endpoints/account";
import * as backup from "./endpoints/backup";
import * as calls from "./endpoints/calls";
import * as conversations from "./endpoints/conversations";
import * as crashes from "./endpoints/crashes";
import * as devices from "./endpoints/devices";
import * as entry from "./endpoints/entry";
import * as friends from "./endpoints/friends";
import * as generic from "./endpoints/generic";
import * as links from "./endpoints/links";
import * as loginId from "./endpoints/loginId";
import * as media from "./endpoints/media";
import * as recovery from "./endpoints/recovery";
import * as reports from "./endpoints/reports";
import * as service from "./endpoints/service";
import * as stickers from "./endpoints/stickers";
import * as tutorials from "./endpoints/tutorials";
import * as twoStep from "./endpoints/twoStep";
import { clearAPIInstance, setAPIInstance, setNodeApiInstance } from "./requests/clients";
import { getUnAuthToken } from "./requests/deviceToken";
import { authByStored, getAuthToken, nodeAuth } from "./requests/userToken";
import * as uncalled from "./uncalled";

// What `uncalled.ts` takes from these files is no operation.
const { upload, ...mediaOperations } = media;
const { isTaken, ...loginIdOperations } = loginId;
const { recoveryMeans, ...entryOperations } = entry;
const { postToBackupServer, assertConfigured, ...backupOperations } = backup;
const { maintenanceGet, ...serviceOperations } = service;

/**
 * The app's one road to its HTTP services. An operation's type says how a refusal arrives: with
 * `ApiReply` it resolves and `status` must be looked at; with `OkReply` it rejects as a
 * `RefusalError`. Every other failure rejects as an `ApiError`.
 */
export const apiService = {
  setAPIInstance,
  clearAPIInstance,
  setNodeApiInstance,
  nodeAuth,
  authByStored,
  getAuthToken,
  getUnAuthToken,
  ...generic,
  ...serviceOperations,
  ...entryOperations,
  ...account,
  ...friends,
  ...conversations,
  ...calls,
  ...recovery,
  ...tutorials,
  ...twoStep,
  ...loginIdOperations,
  ...links,
  ...mediaOperations,
  ...stickers,
  ...devices,
  ...backupOperations,
  ...reports,
  ...crashes,
  ...uncalled,
};

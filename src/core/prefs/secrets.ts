import { ofAccount, ofChat, ofDevice, ofDeviceByName, sealed } from "./declare";
import { record, recordOrNull, text } from "./shapes";

/** Every entry of the credential store. */
export const secrets = {
  databasePassword: ofDevice("Yarvo_privacy_access_key", sealed(text())),
  /** Named after the time of the first install. */
  earlierDatabasePassword: ofDeviceByName("Yarvo_privacy_{name}", sealed(text())),
  rememberedAccounts: ofDevice("rememberedAccounts", sealed(record)),

  // Of whoever is signed in
  authToken: ofDevice("authToken", sealed(text())),
  x_access_token: ofDevice("x_access_token", sealed(text())),
  bucketSecretKey: ofDevice("bucketSecretKey", sealed(text())),
  bucketAccessKey: ofDevice("bucketAccessKey", sealed(text())),
  bucketSessionToken: ofDevice("bucketSessionToken", sealed(text())),

  /** One entry for all of them, so that a new PIN and the digests made from it change together. */
  recordSecrets: ofAccount("account_{account}_secrets", sealed(record), "itself"),
  /** A new PIN or password, from before the server hears of it until this phone has stored it. */
  pendingSecret: ofAccount("account_{account}_pendingSecret", sealed(recordOrNull), "itself"),
  rememberedPassword: ofAccount("account_{account}_rememberedPassword", sealed(text()), "itself"),

  keypair: ofAccount("Yarvo_{account}_keypair", sealed(recordOrNull), "itself"),
  oldKeypair: ofAccount("old_Yarvo_{account}_keypair", sealed(recordOrNull), "itself"),
  /** The new pair, from before the server hears of it until every friend's key is agreed from it. */
  pendingKeypair: ofAccount("account_{account}_pendingKeypair", sealed(recordOrNull), "itself"),
  deviceKeypair: ofAccount("Yarvo_{account}_keypair_device", sealed(recordOrNull), "itself"),
  /** The pair of one run of linking a device. */
  devicePrivateKey: ofAccount("{account}_devicePrivateKey", sealed(recordOrNull), "itself"),

  /** A group's keys as the account has them now. The database keeps a copy, and the earlier ones. */
  groupKeys: ofChat("{account}_{chat}", sealed(record)),
};

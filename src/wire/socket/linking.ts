/**
 * How two devices find each other to link one to the other's account. Neither signs in here. One shows
 * the id of its socket as a code, the other reads it, and from then on the server passes on what these
 * two tell each other.
 */
export const LINKING_PATH = "/connection";

/** Each names its receiver in `to`. The server stamps `from`. */
export const LINKING_SIGNALS = ["deviceInfo", "offer", "answer", "candidate"] as const;

/** From the device that has read the code. Refused when nobody waits behind it. */
export const DEVICE_SCANNED = "deviceScanned";

/**
 * Sent by the server to both devices, once the phone has registered the other one: the relay that
 * they may use for some minutes.
 */
export const LINKING_TOKEN = "getToken";

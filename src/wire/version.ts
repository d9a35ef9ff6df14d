/** Peers switch features off for versions below 6.2.7. */
export const APP_VERSION = "6.3.0";
export const APP_BUILD = "630";

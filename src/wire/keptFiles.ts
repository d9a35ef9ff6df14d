/** How long a message's file waits for a device, unless the server is set otherwise. */
export const KEPT_FILE_DAYS = 30;

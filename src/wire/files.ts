/** The answer to the probe before an upload says here how many bytes a file may have. */
export const UPLOAD_LIMIT_HEADER = "Upload-Limit";

/** How long a message's file waits for a device, unless the server is set otherwise. */
export const KEPT_FILE_DAYS = 30;

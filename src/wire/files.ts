/** The answer to the probe before an upload says here how many bytes a file may have. */
export const UPLOAD_LIMIT_HEADER = "Upload-Limit";

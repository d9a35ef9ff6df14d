const OFFICE = "application/vnd.openxmlformats-officedocument";

const MIME_TYPES = new Map([
  [".pdf", "application/pdf"],
  [".doc", "application/msword"],
  [".docx", `${OFFICE}.wordprocessingml.document`],
  [".xls", "application/vnd.ms-excel"],
  [".xlsx", `${OFFICE}.spreadsheetml.sheet`],
  [".ppt", "application/vnd.ms-powerpoint"],
  [".pptx", `${OFFICE}.presentationml.presentation`],
  [".txt", "text/plain"],
  [".jpg", "image/jpeg"],
  [".jpeg", "image/jpeg"],
  [".png", "image/png"],
]);

/** The file ending with its dot; the empty text for a name that has none. */
export function getFileExtension(nameOrAddress: string): string {
  const name = nameOrAddress.slice(nameOrAddress.lastIndexOf("/") + 1);
  const dot = name.lastIndexOf(".");
  return dot < 0 ? "" : name.slice(dot);
}

export function getMimeType(fileName: string): string {
  return MIME_TYPES.get(getFileExtension(fileName).toLowerCase()) ?? "*/*";
}

export const MEGABYTE = 1024 * 1024;

/** With two decimals. */
export const inMegabytes = (bytes: number): string => (bytes / MEGABYTE).toFixed(2);

/** How a phone reaches its backup's objects on the server. */

export const SESSION_TOKEN_HEADER = "x-session-token";

/** The snapshot's name in an account's folder: with it, there is a backup to offer. */
export const BACKUP_DB_OBJECT = "atlas.db";

export interface ObjectCredentials {
  bucketName: string;
  accessKey: string;
  secretKey: string;
  sessionToken: string;
}

/** Keys are paths: their slashes stay, and all else is escaped. */
export function objectAddress(server: string, bucketName: string, key: string): string {
  const path = [bucketName, ...key.split("/")].map(encodeURIComponent).join("/");
  return `${server}/objects/${path}`;
}

export const objectListAddress = (server: string, bucketName: string, prefix: string): string =>
  `${server}/objects/${encodeURIComponent(bucketName)}?prefix=${encodeURIComponent(prefix)}`;

export const objectHeaders = ({ accessKey, secretKey, sessionToken }: ObjectCredentials) => ({
  Authorization: `Basic ${btoa(`${accessKey}:${secretKey}`)}`,
  [SESSION_TOKEN_HEADER]: sessionToken,
});

export interface ObjectList {
  keys: { key: string; size: number }[];
}

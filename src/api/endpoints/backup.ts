/*
 * Holds the requests to the backup server and the shapes its answers must have. A call adds the
 * stored password or a proof to its body where needed and goes through `postToBackupServer`, which
 * insists on a configured client. `reply` then takes the answer, with a schema for those whose
 * data matters. Where there may be no record yet, the schema also takes a text or nothing and
 * turns it into null.
 */
import * as z from "zod/mini";
import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import { isOn } from "@/wire/json";
import { textOrEmpty } from "@/wire/records/account";
import { ApiError } from "../errors";
import { hasClient } from "../requests/clients";
import { filledText, reply } from "../requests/reply";
import { backupPost, withProof, withStoredPassword } from "../requests/userForms";

interface WritingDevice {
  DeviceName: string;
  DeviceUdid: string;
}

interface BackupChoices {
  IncludeMedia: boolean;
  Network: EYarvoBackupNetwork;
  Schedule: EYarvoBackupSchedule;
}

/** The backup key, wrapped once under the PIN and once under the recovery phrase. */
interface KeyBlobs {
  CloudPassword: string;
  RecoveryPhrase: string;
}

const acceleration = z.nullish(z.union([z.boolean(), z.string()]));

/**
 * Acceleration may arrive under four names, which are folded into `accelerate`. The first that is
 * neither null nor missing wins: with `accelerate: false` and `fastUpload: true`, `isOn` gets the
 * false, because `??` doesn't pass over it.
 */
const bucketSession = z.pipe(
  z.object({
    accessKeyId: filledText,
    secretAccessKey: filledText,
    sessionToken: filledText,
    bucketName: filledText,
    region: textOrEmpty,
    directoryName: textOrEmpty,
    /** Date text, or seconds or milliseconds since 1970. */
    expiration: z.union([z.string(), z.number()]),
    accelerate: acceleration,
    transferAcceleration: acceleration,
    fastUpload: acceleration,
    isAccelerated: acceleration,
  }),
  z.transform(({ accelerate, transferAcceleration, fastUpload, isAccelerated, ...session }) => ({
    ...session,
    accelerate: isOn(accelerate ?? transferAcceleration ?? fastUpload ?? isAccelerated),
  })),
);
export type BucketSessionData = z.infer<typeof bucketSession>;

const backupStatus = z.object({ isEnabled: z.boolean(), hasRecovery: z.boolean() });

/**
 * A missing `network` or `schedule` becomes wifi or daily, but a value outside the enum still
 * fails the schema.
 */
const backupSettings = z.extend(backupStatus, {
  includeMedia: z.boolean(),
  vemmoEnabled: z.boolean(),
  network: z._default(z.enum(EYarvoBackupNetwork), EYarvoBackupNetwork.wifi),
  schedule: z._default(z.enum(EYarvoBackupSchedule), EYarvoBackupSchedule.daily),
  isEnabledDate: textOrEmpty,
  lastCreated: textOrEmpty,
  lastModified: textOrEmpty,
  dateAdded: textOrEmpty,
  deviceName: textOrEmpty,
  deviceUdid: textOrEmpty,
});
export type BackupSettingsRecord = z.infer<typeof backupSettings>;

const storedBlobs = z.object({ cloudPassword: textOrEmpty, recoveryPhrase: textOrEmpty });

/** The backup server says "there is none" with a text or with nothing. */
const none = z.pipe(
  z.nullish(z.string()),
  z.transform(() => null),
);

/**
 * Throws before anything is sent, with a message of its own, so a missing client can be told from
 * a failed request.
 */
export function assertConfigured(): void {
  if (!hasClient("backupClient")) throw new ApiError("not-sent", "yarvobackup_not_configured");
}

export async function postToBackupServer(path: string, body?: object): Promise<unknown> {
  assertConfigured();
  try {
    // The `await` has to stay: a bare returned promise would reject outside this `try`, and the
    // catch below would never see it.
    return await backupPost(path, body);
  } catch (error) {
    // Only a token that couldn't be renewed gets the backup's own message, with the status and the
    // first error kept. Other errors pass through unchanged.
    if (!(error instanceof ApiError) || error.reason !== "not-renewed") throw error;
    const { reason, status } = error;
    throw new ApiError(reason, "yarvobackup_auth_failed", { status, cause: error });
  }
}

export const ybGetBucketSession = () =>
  reply(postToBackupServer("/api/generate/aws", withStoredPassword()), bucketSession);

/**
 * Sends both wrapped forms of the key along with the choices and the device, and is the one call
 * here that goes out under `withProof`.
 */
export const ybAddRecovery = async (body: KeyBlobs & BackupChoices & WritingDevice) =>
  reply(postToBackupServer("/api/Backup/recovery/add", withProof(body)), backupSettings);

/** `data` is "not_exists" when there were no keys to update. */
export const ybUpdateRecovery = (body: Pick<KeyBlobs, "CloudPassword">) =>
  reply(postToBackupServer("/api/Backup/recovery/update", withStoredPassword(body)));

export const ybGetRecovery = () =>
  reply(
    postToBackupServer("/api/Backup/recovery", withStoredPassword()),
    z.union([storedBlobs, none]),
  );

/**
 * Only the device's fields are required, so a single choice can be sent without stating the
 * others.
 */
export const ybSaveSettings = (
  body: Partial<BackupChoices & { IsEnabled: boolean; VemmoEnabled: boolean }> & WritingDevice,
) =>
  reply(postToBackupServer("/api/Backup/setting/save", withStoredPassword(body)), backupSettings);

export const ybReportSuccess = (body: WritingDevice) =>
  reply(postToBackupServer("/api/Backup/setting/success", body), backupSettings);

export const ybGetSettings = (body?: WritingDevice) =>
  reply(postToBackupServer("/api/Backup/setting", body), z.union([backupSettings, none]));

export const ybGetStatus = () => reply(postToBackupServer("/api/Backup/status"), backupStatus);

import { inBackground } from "../debugLog";
import { assured, ofAccount, ofDevice, plain, type Secret, sealed } from "./declare";
import { decimal, flag, list, mark, recordOrNull, text } from "./shapes";

/** The backup's own preferences. They lie apart, since nothing reads them before the engine loads. */
export const backupPrefs = {
  // Settings
  enabled: ofAccount("backup_enabled_{account}", plain(flag())),
  /** "cloud", "vemmo" or "none"; empty until one is chosen here. */
  destination: ofAccount("backup_destination_{account}", plain(text()), "itself"),
  /** By the server's settings the companion app keeps the backup. */
  vemmoOnServer: ofAccount("backup_vemmo_on_server_{account}", plain(flag())),
  frequency: ofAccount("backup_frequency_{account}", plain(text()), "itself"),
  includeMedia: ofAccount("backup_include_media_{account}", plain(flag())),
  mediaNetwork: ofAccount("backup_media_network_{account}", plain(text()), "itself"),
  /** When it was last switched on, or its data reset. */
  enabledAt: ofAccount("backup_enabled_at_{account}", plain(decimal())),
  /** "server", or how this phone derived the key. */
  keyMode: ofAccount("backup_key_mode_{account}", plain(text()), "itself"),
  /** Tells to which set-up the stored key belongs, since a later one has other wrapped keys. */
  keyMark: ofAccount("backup_key_mark_{account}", plain(text()), "itself"),
  /** The wrapped keys, where no server holds them. */
  keyBlobs: ofAccount("backup_key_blobs_{account}", plain(text()), "itself"),

  // Runs
  lastSuccessAt: ofAccount("backup_last_success_at_{account}", plain(decimal())),
  /** The last success that the server has heard of. */
  successReported: ofAccount("backup_success_reported_{account}", plain(decimal())),
  /** The number of rows in the last snapshot that was uploaded. */
  lastRowCount: ofAccount("backup_last_row_count_{account}", plain(decimal()), "history"),
  /** The `state` of that snapshot. */
  lastState: ofAccount("backup_last_state_{account}", plain(decimal())),
  /** When a snapshot was first held back for having lost nearly all its rows. */
  shrankSeenAt: ofAccount("backup_shrank_seen_at_{account}", plain(decimal())),
  /** When the server last had no room for a snapshot, or for a file. */
  snapshotRefusedAt: ofAccount("backup_snapshot_refused_at_{account}", plain(decimal())),
  mediaRefusedAt: ofAccount("backup_media_refused_at_{account}", plain(decimal())),
  runState: ofAccount("backup_run_state_{account}", plain(recordOrNull), "itself"),
  runFailures: ofAccount("backup_run_failures_{account}", plain(decimal())),
  /** The `enabledAt` that the change journal belongs to. */
  pendingGeneration: ofAccount("backup_pending_generation_{account}", plain(decimal())),

  // The session with the object store
  bucketFolder: ofAccount("backup_bucket_folder_{account}", plain(text()), "itself"),
  bucketDirectory: ofAccount("backup_bucket_directory_{account}", plain(text()), "itself"),
  bucketAccessKey: ofAccount("backup_bucket_access_key_{account}", plain(text()), "itself"),
  bucketName: ofAccount("backup_bucket_name_{account}", plain(text()), "itself"),
  bucketRegion: ofAccount("backup_bucket_region_{account}", plain(text()), "itself"),
  bucketAccelerate: ofAccount("backup_bucket_accelerate_{account}", plain(flag())),
  bucketExpiry: ofAccount("backup_bucket_expiry_{account}", plain(text()), "itself"),

  // Media
  /** When the newest message was made whose file is in the backup. */
  mediaUploadedUntil: ofAccount("backup_media_uploaded_until_{account}", plain(decimal())),
  retentionLastRunAt: ofAccount("backup_retention_last_run_at_{account}", plain(decimal())),
  highOrphansSince: ofAccount("backup_retention_high_orphans_since_{account}", plain(decimal())),

  // Restoring
  /** Empty, "fetching", "db", "media" or "complete". */
  restoreState: ofAccount("backup_restore_state_{account}", plain(text()), "history"),
  restoreSource: ofAccount("backup_restore_source_{account}", plain(text()), "itself"),
  restoreSourceDir: ofAccount("backup_restore_source_dir_{account}", plain(text()), "itself"),
  restoredAt: ofAccount("backup_restored_at_{account}", plain(decimal()), "history"),
  /** The server has been asked since the last sign-in whether there is something to restore. */
  isLoginSettled: ofAccount("backup_login_settled_{account}", plain(flag())),
  /** When the backup that the server holds was made, if it may have what isn't here; 0 if all of it is. */
  othersBackupAt: ofAccount("backup_device_marker_{account}", plain(decimal())),
  /** When the server got this phone's last snapshot, as far as that is known. Not stored: what is here was in none. */
  ownBackupAt: ofAccount("backup_own_at_{account}", plain(decimal()), "history"),
  /** What the server held by then, the person doesn't want back. */
  givenUpAt: ofAccount("backup_given_up_at_{account}", plain(decimal())),
  /** Since when changes are missing: a restore lacked the journal of those made from then on. */
  replayOwedSince: ofAccount("backup_replay_owed_since_{account}", plain(decimal())),
  /** The offer that waits for the person's answer. */
  restorePending: ofAccount("backup_restore_pending_{account}", plain(recordOrNull), "itself"),
  /** When the person last said "Not now" to it. Chats that are lost since are worth asking anew. */
  restorePutOffAt: ofAccount("backup_restore_put_off_at_{account}", plain(decimal()), "history"),

  // The companion app
  mirrorRevision: ofAccount("backup_mirror_revision_{account}", plain(decimal())),
  mirrorDir: ofAccount("backup_mirror_dir_{account}", plain(text()), "itself"),
  vemmoRestoreAsked: ofAccount("backup_vemmo_restore_asked_{account}", plain(mark())),
  /** The destination that a switch waits for. */
  pendingSwitchTo: ofAccount("backup_pending_switch_to_{account}", plain(text()), "itself"),
  vemmoDeleteConfirmed: ofAccount("backup_vemmo_delete_confirmed_{account}", plain(flag())),
  vemmoQuonStatus: ofAccount("backup_vemmo_quon_status_{account}", plain(text()), "itself"),
  vemmoQuonWarning: ofAccount("backup_vemmo_quon_warning_{account}", plain(flag())),
  /** The bytes that the phone had no room for. */
  vemmoNoRoom: ofAccount("backup_vemmo_no_room_{account}", plain(decimal())),
  vemmoAck: ofAccount("backup_vemmo_ack_{account}", plain(recordOrNull), "itself"),

  // Of the phone
  notifyTitle: ofDevice("backup_notify_title", plain(text())),
  notifyText: ofDevice("backup_notify_text", plain(text())),
  apiBaseUrl: ofDevice("backup_api_base_url", plain(text())),
  pendingPurges: ofDevice("backup_pending_purges", assured(list)),
};

/** A value that still lies among the preferences is moved to where it belongs. */
function movedIn(key: string): Secret<string> {
  const secret = sealed(text())(key);
  const open = plain(text())(key);
  function move(): string {
    const value = open.get();
    inBackground(
      "Moving a secret of the backup",
      secret.save(value).then(() => open.remove()),
    );
    return value;
  }
  return { ...secret, get: () => secret.get() || (open.isStored() ? move() : "") };
}

export const backupSecrets = {
  /** What everything in the backup is encrypted with: 64 hex digits. */
  secretKey: ofAccount("backup_secret_key_{account}", movedIn, "itself"),
  /** Made from the PIN. */
  masterKey: ofAccount("backup_master_key_{account}", movedIn, "itself"),
  /** Tells from which one: to make the key again takes seconds on a cheap phone. */
  masterKeyMark: ofAccount("backup_master_key_mark_{account}", sealed(text()), "itself"),
  /** Opens the account's older backup, which has a password of its own. */
  olderBackupKey: ofAccount("{account}", sealed(text()), "itself"),
  bucketSecretKey: ofAccount("backup_bucket_secret_key_{account}", movedIn, "itself"),
  bucketSessionToken: ofAccount("backup_bucket_session_token_{account}", movedIn, "itself"),
};

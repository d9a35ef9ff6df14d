const ACCOUNTS = `
  CREATE TABLE accounts (
    number TEXT PRIMARY KEY,
    state TEXT NOT NULL DEFAULT 'active',
    loginId TEXT UNIQUE COLLATE NOCASE,
    publicKey TEXT NOT NULL,
    keyChangedAt INTEGER NOT NULL,
    profile TEXT NOT NULL,
    closedAt INTEGER
  );
  CREATE TABLE reservations (
    number TEXT PRIMARY KEY,
    udid TEXT NOT NULL UNIQUE,
    expiresAt INTEGER NOT NULL
  );
  CREATE TABLE secrets (
    account TEXT NOT NULL REFERENCES accounts,
    kind TEXT NOT NULL,
    hash TEXT NOT NULL,
    PRIMARY KEY (account, kind)
  );
  CREATE TABLE mailedCodes (
    account TEXT NOT NULL REFERENCES accounts,
    purpose TEXT NOT NULL,
    email TEXT NOT NULL,
    hash TEXT NOT NULL,
    expiresAt INTEGER NOT NULL,
    PRIMARY KEY (account, purpose)
  );
  CREATE TABLE wrongAttempts (
    account TEXT NOT NULL REFERENCES accounts,
    kind TEXT NOT NULL,
    at INTEGER NOT NULL
  );
  CREATE INDEX wrongAttemptsByAccount ON wrongAttempts (account);
  CREATE TABLE devices (
    account TEXT NOT NULL REFERENCES accounts,
    udid TEXT NOT NULL,
    role TEXT NOT NULL,
    signedIn INTEGER NOT NULL DEFAULT 0,
    connected INTEGER NOT NULL DEFAULT 0,
    secondStepPending INTEGER NOT NULL DEFAULT 0,
    clearData INTEGER NOT NULL DEFAULT 0,
    lastSeen INTEGER,
    details TEXT NOT NULL DEFAULT '{}',
    PRIMARY KEY (account, udid)
  );
  CREATE UNIQUE INDEX onePrimaryDevice ON devices (account) WHERE role = 'primary';
  CREATE TABLE blockedDevices (udid TEXT PRIMARY KEY);
  CREATE TABLE tokens (
    digest TEXT PRIMARY KEY,
    kind TEXT NOT NULL,
    account TEXT NOT NULL,
    udid TEXT NOT NULL,
    expiresAt INTEGER NOT NULL
  );
  CREATE INDEX tokensByDevice ON tokens (account, udid)`;

const PEOPLE = `
  CREATE TABLE contacts (
    owner TEXT NOT NULL REFERENCES accounts,
    other TEXT NOT NULL REFERENCES accounts,
    name TEXT NOT NULL DEFAULT '',
    isFriend INTEGER NOT NULL DEFAULT 0,
    isBlocked INTEGER NOT NULL DEFAULT 0,
    onScreenshotList INTEGER NOT NULL DEFAULT 0,
    blockUponScreenshot INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (owner, other)
  );
  CREATE INDEX contactsByOther ON contacts (other);
  CREATE TABLE links (
    key TEXT PRIMARY KEY,
    owner TEXT NOT NULL REFERENCES accounts,
    kind TEXT NOT NULL,
    expiresAt INTEGER,
    isUsed INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX linksByOwner ON links (owner);
  CREATE TABLE linkVisits (
    visitor TEXT NOT NULL REFERENCES accounts,
    key TEXT NOT NULL REFERENCES links ON DELETE CASCADE,
    at INTEGER NOT NULL,
    PRIMARY KEY (visitor, key)
  )`;

const MESSAGES = `
  CREATE TABLE conversations (
    chatId TEXT PRIMARY KEY,
    creator TEXT NOT NULL REFERENCES accounts,
    pushId TEXT NOT NULL DEFAULT '',
    createdAt INTEGER NOT NULL,
    updatedAt INTEGER NOT NULL,
    details TEXT NOT NULL DEFAULT '{}'
  );
  CREATE INDEX conversationsByPushId ON conversations (pushId);
  CREATE TABLE members (
    chatId TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    account TEXT NOT NULL REFERENCES accounts,
    isSpam INTEGER NOT NULL DEFAULT 0,
    isDeleted INTEGER NOT NULL DEFAULT 0,
    isFriend INTEGER NOT NULL DEFAULT 0,
    mutedAt INTEGER,
    mutedMinutes INTEGER,
    firstMessages TEXT NOT NULL DEFAULT '[]',
    PRIMARY KEY (chatId, account)
  );
  CREATE INDEX membersByAccount ON members (account);
  CREATE TABLE inbox (
    position INTEGER PRIMARY KEY AUTOINCREMENT,
    account TEXT NOT NULL,
    udid TEXT NOT NULL,
    created TEXT NOT NULL,
    conversationId TEXT NOT NULL,
    sender TEXT NOT NULL,
    kind TEXT NOT NULL,
    body TEXT NOT NULL,
    isHandedOver INTEGER NOT NULL DEFAULT 0,
    UNIQUE (account, udid, created, conversationId, sender, kind),
    FOREIGN KEY (account, udid) REFERENCES devices ON DELETE CASCADE
  );
  CREATE TABLE calls (
    id TEXT PRIMARY KEY,
    pushId TEXT NOT NULL,
    caller TEXT NOT NULL REFERENCES accounts,
    receiver TEXT NOT NULL REFERENCES accounts,
    isAudioCall INTEGER NOT NULL,
    status TEXT NOT NULL,
    createdAt INTEGER NOT NULL
  );
  CREATE INDEX callsByPushId ON calls (pushId);
  CREATE TABLE callViews (
    viewer TEXT NOT NULL REFERENCES accounts,
    callId TEXT NOT NULL REFERENCES calls ON DELETE CASCADE,
    other TEXT NOT NULL,
    otherName TEXT NOT NULL,
    PRIMARY KEY (viewer, callId)
  )`;

const SERVICES = `
  CREATE TABLE files (
    id TEXT PRIMARY KEY,
    owner TEXT NOT NULL REFERENCES accounts,
    kind TEXT NOT NULL,
    contentType TEXT NOT NULL,
    createdAt INTEGER NOT NULL
  );
  CREATE INDEX filesByOwner ON files (owner, kind);
  CREATE TABLE backups (
    account TEXT PRIMARY KEY REFERENCES accounts,
    record TEXT NOT NULL
  );
  CREATE TABLE reports (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    kind TEXT NOT NULL,
    account TEXT,
    at INTEGER NOT NULL,
    body TEXT NOT NULL
  );
  CREATE INDEX reportsByKind ON reports (kind, id);
  CREATE TABLE activities (name TEXT PRIMARY KEY, count INTEGER NOT NULL)`;

const INBOX_USE_TRIGGERS = `
  CREATE TRIGGER inboxItemAdded AFTER INSERT ON inbox BEGIN
    INSERT INTO inboxUse VALUES (new.sender, new.account, new.isFromStranger, octet_length(new.body))
    ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes;
  END;
  CREATE TRIGGER inboxItemReplaced AFTER UPDATE OF body ON inbox BEGIN
    UPDATE inboxUse SET bytes = bytes + octet_length(new.body) - octet_length(old.body)
    WHERE (sender, account, isFromStranger) = (old.sender, old.account, old.isFromStranger);
  END;
  CREATE TRIGGER inboxItemRemoved AFTER DELETE ON inbox BEGIN
    UPDATE inboxUse SET bytes = bytes - octet_length(old.body)
    WHERE (sender, account, isFromStranger) = (old.sender, old.account, old.isFromStranger);
    DELETE FROM inboxUse WHERE sender = old.sender AND account = old.account AND bytes = 0;
  END`;

/** `inboxUse` follows the inbox by triggers, so that no way of deleting can forget it. */
const QUOTAS = `
  ALTER TABLE members ADD COLUMN hasWritten INTEGER NOT NULL DEFAULT 0;
  UPDATE members SET hasWritten = firstMessages <> '[]';
  ALTER TABLE inbox ADD COLUMN isFromStranger INTEGER NOT NULL DEFAULT 0;
  CREATE INDEX inboxInOrder ON inbox (account, udid);
  CREATE TABLE inboxUse (
    sender TEXT NOT NULL,
    account TEXT NOT NULL,
    isFromStranger INTEGER NOT NULL,
    bytes INTEGER NOT NULL,
    PRIMARY KEY (sender, account, isFromStranger)
  ) WITHOUT ROWID;
  CREATE INDEX inboxUseByStrangers ON inboxUse (account) WHERE isFromStranger;
  INSERT INTO inboxUse SELECT sender, account, 0, sum(octet_length(body)) FROM inbox GROUP BY 1, 2;
${INBOX_USE_TRIGGERS}`;

const RIGHTS_AND_SIZES = `
  ALTER TABLE wrongAttempts ADD COLUMN udid TEXT NOT NULL DEFAULT '';
  ALTER TABLE tokens ADD COLUMN state TEXT NOT NULL DEFAULT 'good';
  ALTER TABLE devices ADD COLUMN deferred TEXT NOT NULL DEFAULT '{}';
  ALTER TABLE files ADD COLUMN size INTEGER;
  CREATE INDEX fileSizes ON files (owner, size)`;

const ERASURES = `
  ALTER TABLE conversations ADD COLUMN lastWritten INTEGER NOT NULL DEFAULT 0;
  UPDATE conversations SET lastWritten = updatedAt;
  ALTER TABLE members ADD COLUMN erasedUpTo INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE members ADD COLUMN keptOutUpTo INTEGER NOT NULL DEFAULT 0`;

const FILE_CLAIMS = `
  CREATE TABLE fileClaims (
    file TEXT NOT NULL REFERENCES files ON DELETE CASCADE,
    account TEXT NOT NULL,
    udid TEXT NOT NULL,
    conversationId TEXT NOT NULL,
    sender TEXT NOT NULL,
    created TEXT NOT NULL,
    PRIMARY KEY (file, account, udid)
  ) WITHOUT ROWID;
  CREATE INDEX fileClaimsByChat ON fileClaims (account, conversationId, created);
  CREATE INDEX filesByAge ON files (kind, createdAt)`;

const UNASKED_CHATS = "ALTER TABLE members ADD COLUMN isUnasked INTEGER NOT NULL DEFAULT 0";

/** Every message changes a chat's times, so they have rows of their own: the rest of a chat seldom changes. */
const CHAT_TIMES = `
  CREATE TABLE chatTimes (
    chatId TEXT PRIMARY KEY REFERENCES conversations ON DELETE CASCADE,
    updatedAt INTEGER NOT NULL,
    lastWritten INTEGER NOT NULL DEFAULT 0
  ) WITHOUT ROWID;
  INSERT INTO chatTimes SELECT chatId, updatedAt, lastWritten FROM conversations;
  ALTER TABLE conversations DROP COLUMN updatedAt;
  ALTER TABLE conversations DROP COLUMN lastWritten`;

/**
 * A post is stored once, and each device that is to get it has a copy. Once the last is gone, the
 * post loses its body and is remembered, so that a repeat is known again. What the server writes
 * itself isn't repeated. `groupUse` follows the posts by triggers.
 */
const GROUPS = `
  CREATE TABLE chatGroups (
    id TEXT PRIMARY KEY,
    creator TEXT NOT NULL REFERENCES accounts,
    createdAt INTEGER NOT NULL,
    updatedAt INTEGER NOT NULL,
    details TEXT NOT NULL,
    publicKey TEXT NOT NULL,
    sealedKey TEXT NOT NULL,
    linkKey TEXT UNIQUE,
    erasedUpTo INTEGER NOT NULL DEFAULT 0,
    isDeleted INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE groupMembers (
    groupId TEXT NOT NULL REFERENCES chatGroups ON DELETE CASCADE,
    account TEXT NOT NULL REFERENCES accounts,
    standing TEXT NOT NULL DEFAULT 'none',
    joinedAt INTEGER NOT NULL DEFAULT 0,
    request TEXT NOT NULL DEFAULT 'none',
    isAdmin INTEGER NOT NULL DEFAULT 0,
    isInvitedAdmin INTEGER NOT NULL DEFAULT 0,
    linkKey TEXT,
    erasedUpTo INTEGER NOT NULL DEFAULT 0,
    mutedAt INTEGER,
    mutedMinutes INTEGER,
    lastView TEXT,
    PRIMARY KEY (groupId, account)
  );
  CREATE INDEX groupMembersByAccount ON groupMembers (account);
  CREATE TABLE groupPosts (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    groupId TEXT NOT NULL REFERENCES chatGroups ON DELETE CASCADE,
    sender TEXT NOT NULL,
    created TEXT NOT NULL,
    type TEXT NOT NULL,
    addedTime TEXT NOT NULL,
    file TEXT,
    at INTEGER NOT NULL,
    body TEXT NOT NULL,
    UNIQUE (groupId, sender, created)
  );
  CREATE INDEX groupPostsByAge ON groupPosts (at);
  CREATE TABLE groupCopies (
    account TEXT NOT NULL,
    udid TEXT NOT NULL,
    post INTEGER NOT NULL REFERENCES groupPosts ON DELETE CASCADE,
    PRIMARY KEY (account, udid, post),
    FOREIGN KEY (account, udid) REFERENCES devices ON DELETE CASCADE
  ) WITHOUT ROWID;
  CREATE INDEX groupCopiesByPost ON groupCopies (post);
  CREATE TRIGGER groupPostDelivered AFTER DELETE ON groupCopies
  WHEN NOT EXISTS (SELECT 1 FROM groupCopies WHERE post = old.post) BEGIN
    DELETE FROM groupPosts WHERE id = old.post AND type IN ('DELIVERY', 'KEY_CHANGED', 'messageSeen');
    UPDATE groupPosts SET body = '' WHERE id = old.post;
  END;
  CREATE TABLE groupUse (sender TEXT PRIMARY KEY, bytes INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TRIGGER groupPostAdded AFTER INSERT ON groupPosts BEGIN
    INSERT INTO groupUse VALUES (new.sender, octet_length(new.body))
    ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes;
  END;
  CREATE TRIGGER groupPostChanged AFTER UPDATE OF body ON groupPosts BEGIN
    UPDATE groupUse SET bytes = bytes + octet_length(new.body) - octet_length(old.body)
    WHERE sender = old.sender;
  END;
  CREATE TRIGGER groupPostRemoved AFTER DELETE ON groupPosts BEGIN
    UPDATE groupUse SET bytes = bytes - octet_length(old.body) WHERE sender = old.sender;
  END`;

const BACKUP_OBJECTS = `
  CREATE TABLE backupObjects (
    account TEXT NOT NULL REFERENCES accounts,
    key TEXT NOT NULL,
    id TEXT NOT NULL,
    size INTEGER NOT NULL,
    PRIMARY KEY (account, key)
  );
  CREATE TABLE objectSessions (
    digest TEXT PRIMARY KEY,
    account TEXT NOT NULL,
    udid TEXT NOT NULL,
    expiresAt INTEGER NOT NULL,
    FOREIGN KEY (account, udid) REFERENCES devices ON DELETE CASCADE
  ) WITHOUT ROWID`;

const PUSH_ADDRESSES = `
  CREATE TABLE pushAddresses (
    account TEXT NOT NULL,
    udid TEXT NOT NULL,
    sealed TEXT NOT NULL,
    PRIMARY KEY (account, udid),
    FOREIGN KEY (account, udid) REFERENCES devices ON DELETE CASCADE
  ) WITHOUT ROWID;
  CREATE INDEX pushAddressesByDevice ON pushAddresses (udid)`;

const UNFINISHED_LINKS = "ALTER TABLE devices ADD COLUMN linkingSince INTEGER";

/**
 * Each message writes to the inbox's indexes, which cost more than all else of it. So a device's inbox
 * goes by a short number, and the times come first: what is written together then lies together.
 *
 * The old table is emptied before it is dropped. Dropped full, it would all have to fit into the memory.
 */
const INBOX_NUMBERS = `
  ALTER TABLE devices ADD COLUMN inboxId INTEGER;
  UPDATE devices SET inboxId = rowid;
  CREATE UNIQUE INDEX devicesByInbox ON devices (inboxId);
  CREATE TRIGGER deviceAdded AFTER INSERT ON devices BEGIN
    UPDATE devices SET inboxId = (SELECT coalesce(max(inboxId), 0) + 1 FROM devices)
    WHERE account = new.account AND udid = new.udid;
  END;
  CREATE TABLE newInbox (
    position INTEGER PRIMARY KEY AUTOINCREMENT,
    inboxId INTEGER NOT NULL REFERENCES devices (inboxId) ON DELETE CASCADE,
    account TEXT NOT NULL,
    created TEXT NOT NULL,
    conversationId TEXT NOT NULL,
    sender TEXT NOT NULL,
    kind TEXT NOT NULL,
    isHandedOver INTEGER NOT NULL DEFAULT 0,
    isFromStranger INTEGER NOT NULL DEFAULT 0,
    body TEXT NOT NULL,
    UNIQUE (created, inboxId, conversationId, sender, kind)
  );
  INSERT INTO newInbox SELECT position, inboxId, account, created, conversationId, sender, kind,
    isHandedOver, isFromStranger, body FROM inbox JOIN devices USING (account, udid) ORDER BY position;
  DROP TRIGGER inboxItemRemoved;
  DROP INDEX inboxInOrder;
  DELETE FROM inbox;
  DROP TABLE inbox;
  ALTER TABLE newInbox RENAME TO inbox;
  CREATE INDEX inboxInOrder ON inbox (inboxId);
${INBOX_USE_TRIGGERS}`;

/** Follows what each account keeps on one shelf, where each file counts as so many bytes at least. */
const sizesFollowed = (shelf: string, owner: string, least: number) => `
  CREATE TRIGGER ${shelf}Added AFTER INSERT ON ${shelf} BEGIN
    INSERT INTO storageUse VALUES ('${shelf}', new.${owner}, max(coalesce(new.size, 0), ${least}))
    ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes;
  END;
  CREATE TRIGGER ${shelf}Resized AFTER UPDATE OF size ON ${shelf} BEGIN
    UPDATE storageUse
    SET bytes = bytes + max(coalesce(new.size, 0), ${least}) - max(coalesce(old.size, 0), ${least})
    WHERE shelf = '${shelf}' AND account = old.${owner};
  END;
  CREATE TRIGGER ${shelf}Removed AFTER DELETE ON ${shelf} BEGIN
    UPDATE storageUse SET bytes = bytes - max(coalesce(old.size, 0), ${least})
    WHERE shelf = '${shelf}' AND account = old.${owner};
  END;`;

const sizesOf = (shelf: string, owner: string) => `
  INSERT INTO storageUse SELECT '${shelf}', ${owner}, sum(max(coalesce(size, 0), 8192)) FROM ${shelf} GROUP BY 2;
  ${sizesFollowed(shelf, owner, 8192)}`;

/** What used to read whole tables, at each upload or every few minutes. */
const NO_LONG_SCANS = `
  CREATE TABLE storageUse (
    shelf TEXT NOT NULL,
    account TEXT NOT NULL,
    bytes INTEGER NOT NULL,
    PRIMARY KEY (shelf, account)
  ) WITHOUT ROWID;
  ${sizesOf("files", "owner")}
  ${sizesOf("backupObjects", "account")}
  DROP INDEX fileSizes;
  ALTER TABLE accounts ADD COLUMN thumbBase64 TEXT NOT NULL DEFAULT '';
  UPDATE accounts SET thumbBase64 = profile ->> 'thumbBase64',
    profile = json_remove(profile, '$.thumbBase64') WHERE profile ->> 'thumbBase64' <> '';
  CREATE INDEX accountsClosed ON accounts (closedAt) WHERE closedAt IS NOT NULL;
  CREATE INDEX tokensByExpiry ON tokens (expiresAt);
  DROP INDEX groupPostsByAge;
  CREATE INDEX groupPostsDelivered ON groupPosts (at) WHERE body = '';
  CREATE INDEX callViewsByCall ON callViews (callId);
  DELETE FROM calls WHERE id NOT IN (SELECT callId FROM callViews);
  CREATE TRIGGER callForgotten AFTER DELETE ON callViews
  WHEN NOT EXISTS (SELECT 1 FROM callViews WHERE callId = old.callId) BEGIN
    DELETE FROM calls WHERE id = old.callId;
  END`;

/** A phone that never heard how its upload ended repeats it, and the first must not take space for days. */
const UPLOAD_ATTEMPTS = `
  ALTER TABLE files ADD COLUMN message TEXT;
  ALTER TABLE files ADD COLUMN attempt INTEGER;
  CREATE INDEX filesByMessage ON files (owner, message, attempt) WHERE message IS NOT NULL`;

/** Word that a friendship was ended may come to a device after the two have made up. */
const FRIENDS_SINCE = "ALTER TABLE contacts ADD COLUMN friendSince INTEGER NOT NULL DEFAULT 0";

/** What a start asks of files, which may be millions. */
const FILES_BY_ID = `
  CREATE INDEX backupObjectsById ON backupObjects (id);
  CREATE INDEX filesWithoutSize ON files (id) WHERE size IS NULL`;

/** Devices that were apart don't tell of their mutes in the order in which they were chosen. */
const MUTES_CHOSEN = `
  ALTER TABLE members ADD COLUMN muteChosenAt INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE groupMembers ADD COLUMN muteChosenAt INTEGER NOT NULL DEFAULT 0`;

/** Whoever wipes his chats without a line may be invited before the server hears of it. */
const INVITED_AT = "ALTER TABLE groupMembers ADD COLUMN invitedAt INTEGER NOT NULL DEFAULT 0";

/** A phone asks for a session whenever it likes, and each device's are counted then. */
const SESSIONS_BY_DEVICE =
  "CREATE INDEX objectSessionsByDevice ON objectSessions (account, udid, expiresAt)";

/**
 * A phone that the account comes back to, or its backup, may be older than an erasure in a group. So word
 * of these keeps its body, unless it is the server's own, whose id has a fraction.
 */
const ERASED_IN_GROUP = "type = 'GROUP_DELETE_FOR_EVERY_ONE' AND instr(created, '.') = 0";
const GROUP_ERASURES = `
  ALTER TABLE groupMembers ADD COLUMN forgottenAt INTEGER NOT NULL DEFAULT 0;
  CREATE INDEX groupMembersForgotten ON groupMembers (forgottenAt) WHERE joinedAt = 0 AND forgottenAt > 0;
  DROP TRIGGER groupPostDelivered;
  CREATE TRIGGER groupPostDelivered AFTER DELETE ON groupCopies
  WHEN NOT EXISTS (SELECT 1 FROM groupCopies WHERE post = old.post) BEGIN
    DELETE FROM groupPosts WHERE id = old.post AND type IN ('DELIVERY', 'KEY_CHANGED', 'messageSeen');
    UPDATE groupPosts SET body = '' WHERE id = old.post AND NOT (${ERASED_IN_GROUP});
  END;
  DELETE FROM groupPosts WHERE ${ERASED_IN_GROUP} AND body = '';
  CREATE INDEX groupErasures ON groupPosts (groupId, at) WHERE ${ERASED_IN_GROUP};
  CREATE INDEX groupErasuresByAge ON groupPosts (at) WHERE ${ERASED_IN_GROUP}`;

/** Remembers what was taken back: an earlier phone that an account comes back to still has these messages. */
const TAKEN_BACK = `
  CREATE TABLE takenBack (
    account TEXT NOT NULL,
    chatId TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    created TEXT NOT NULL,
    takenBackBy TEXT NOT NULL,
    at INTEGER NOT NULL,
    PRIMARY KEY (account, chatId, created)
  ) WITHOUT ROWID`;

/** For queries that read a whole table at an upload, for one person's wish, or every few minutes. */
const FOUND_BY_INDEX = `
  CREATE INDEX devicesByLinking ON devices (linkingSince) WHERE linkingSince IS NOT NULL;
  CREATE INDEX chatGroupsByPicture ON chatGroups (details ->> 'picture');
  CREATE INDEX linksByExpiry ON links (expiresAt);
  CREATE INDEX linkVisitsByLink ON linkVisits (key);
  CREATE INDEX linkVisitsByAge ON linkVisits (at);
  CREATE INDEX reservationsByExpiry ON reservations (expiresAt);
  CREATE INDEX mailedCodesByExpiry ON mailedCodes (expiresAt);
  CREATE INDEX wrongAttemptsByAge ON wrongAttempts (at);
  CREATE INDEX objectSessionsByExpiry ON objectSessions (expiresAt);
  CREATE INDEX takenBackByAge ON takenBack (at);
  DELETE FROM fileClaims WHERE NOT EXISTS (
    SELECT 1 FROM devices WHERE (account, udid) = (fileClaims.account, fileClaims.udid));
  CREATE TRIGGER deviceForgotten AFTER DELETE ON devices BEGIN
    DELETE FROM fileClaims WHERE account = old.account AND udid = old.udid;
  END;
  CREATE TABLE shelfUse (shelf TEXT PRIMARY KEY, bytes INTEGER NOT NULL) WITHOUT ROWID;
  INSERT INTO shelfUse SELECT shelf, sum(bytes) FROM storageUse GROUP BY 1;
  CREATE TRIGGER storageUseAdded AFTER INSERT ON storageUse BEGIN
    INSERT INTO shelfUse VALUES (new.shelf, new.bytes)
    ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes;
  END;
  CREATE TRIGGER storageUseChanged AFTER UPDATE OF bytes ON storageUse BEGIN
    UPDATE shelfUse SET bytes = bytes + new.bytes - old.bytes WHERE shelf = new.shelf;
  END`;

const SEEN_BY_ERASER = `
  ALTER TABLE members ADD COLUMN seenUpTo INTEGER NOT NULL DEFAULT 0;
  UPDATE members SET seenUpTo = erasedUpTo`;

const HELD_FILES = `
  ALTER TABLE fileClaims ADD COLUMN heldUntil INTEGER;
  CREATE INDEX fileClaimsHeld ON fileClaims (heldUntil) WHERE heldUntil IS NOT NULL`;

/** Earlier reports count as one each, whoever sent them. */
const REPORTS_BY_ORIGIN = `
  ALTER TABLE reports ADD COLUMN origin TEXT NOT NULL DEFAULT '';
  UPDATE reports SET origin = id;
  DROP INDEX reportsByKind;
  CREATE INDEX reportsByKind ON reports (kind, origin, id)`;

/** For people who had only a group's link, a view of all its members was kept. This removes it. */
const NO_VISITORS_VIEWS =
  "UPDATE groupMembers SET lastView = NULL WHERE standing = 'none' AND joinedAt = 0";

/**
 * A code is the device's that asked for it, and allows a few tries. Those of before lived for ten minutes.
 * A token belongs to the session that a sign-in began.
 */
const CODES_BY_DEVICE = `
  DROP TABLE mailedCodes;
  CREATE TABLE mailedCodes (
    account TEXT NOT NULL REFERENCES accounts,
    purpose TEXT NOT NULL,
    udid TEXT NOT NULL,
    email TEXT NOT NULL,
    hash TEXT NOT NULL,
    expiresAt INTEGER NOT NULL,
    tries INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (account, purpose, udid)
  );
  CREATE INDEX mailedCodesByExpiry ON mailedCodes (expiresAt);
  DELETE FROM wrongAttempts WHERE kind IN ('recoveryEmail', 'recovery', 'twoStepEmail', 'secondStep');
  ALTER TABLE tokens ADD COLUMN session TEXT NOT NULL DEFAULT ''`;

const CALLS_BY_AGE = "CREATE INDEX callsByAge ON calls (createdAt)";

const OFFICIAL_POSTS = `
  CREATE TABLE officialPosts (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    author TEXT NOT NULL REFERENCES accounts,
    receiver TEXT REFERENCES accounts,
    content TEXT NOT NULL,
    servedUpTo TEXT NOT NULL DEFAULT '',
    outcomes TEXT NOT NULL DEFAULT '{}',
    endedAt INTEGER
  );
  CREATE INDEX officialPostsByEnd ON officialPosts (endedAt, id)`;

/** Follows how much each network has on the shelves: what its accounts have, from wherever they last uploaded. */
const NETWORKS_USE = `
  CREATE TABLE uploadNetworks (account TEXT PRIMARY KEY, network TEXT NOT NULL) WITHOUT ROWID;
  CREATE TABLE networkUse (
    shelf TEXT NOT NULL,
    network TEXT NOT NULL,
    bytes INTEGER NOT NULL,
    PRIMARY KEY (shelf, network)
  ) WITHOUT ROWID;
  CREATE TRIGGER networkNoted AFTER INSERT ON uploadNetworks BEGIN
    INSERT INTO networkUse SELECT shelf, new.network, bytes FROM storageUse
    WHERE shelf IN ('files', 'backupObjects') AND account = new.account
    ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes;
  END;
  CREATE TRIGGER networkLeft AFTER DELETE ON uploadNetworks BEGIN
    UPDATE networkUse SET bytes = bytes - coalesce((
      SELECT bytes FROM storageUse WHERE shelf = networkUse.shelf AND account = old.account), 0)
    WHERE shelf IN ('files', 'backupObjects') AND network = old.network;
    DELETE FROM networkUse
    WHERE shelf IN ('files', 'backupObjects') AND network = old.network AND bytes <= 0;
  END;
  CREATE TRIGGER networkAdded AFTER INSERT ON storageUse BEGIN
    INSERT INTO networkUse SELECT new.shelf, network, new.bytes FROM uploadNetworks
    WHERE account = new.account
    ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes;
  END;
  CREATE TRIGGER networkChanged AFTER UPDATE OF bytes ON storageUse BEGIN
    UPDATE networkUse SET bytes = bytes + new.bytes - old.bytes WHERE shelf = new.shelf
    AND network = (SELECT network FROM uploadNetworks WHERE account = new.account);
  END`;

/**
 * What waits for a device in groups lies in its box, too: who takes an account over gets the number of the box, and
 * not thousands of rows. A box that is full when its device loses it is emptied little by little.
 */
const GROUP_COPIES_IN_BOXES = `
  CREATE TABLE newGroupCopies (
    inboxId INTEGER NOT NULL REFERENCES devices (inboxId) ON DELETE CASCADE,
    post INTEGER NOT NULL REFERENCES groupPosts ON DELETE CASCADE,
    account TEXT NOT NULL,
    PRIMARY KEY (inboxId, post)
  ) WITHOUT ROWID;
  INSERT INTO newGroupCopies
  SELECT inboxId, post, account FROM groupCopies JOIN devices USING (account, udid);
  DROP TRIGGER groupPostDelivered;
  DELETE FROM groupCopies;
  DROP TABLE groupCopies;
  ALTER TABLE newGroupCopies RENAME TO groupCopies;
  CREATE INDEX groupCopiesByPost ON groupCopies (post, account);
  CREATE TRIGGER groupPostDelivered AFTER DELETE ON groupCopies
  WHEN NOT EXISTS (SELECT 1 FROM groupCopies WHERE post = old.post) BEGIN
    DELETE FROM groupPosts WHERE id = old.post AND type IN ('DELIVERY', 'KEY_CHANGED', 'messageSeen');
    UPDATE groupPosts SET body = '' WHERE id = old.post AND NOT (${ERASED_IN_GROUP});
  END;
  CREATE INDEX emptiedBoxes ON devices (role) WHERE role = 'emptied'`;

/** So that an offer to become an admin, its answer or the loss of his rights undoes nothing newer when it comes again. */
const RIGHTS_CHOSEN =
  "ALTER TABLE groupMembers ADD COLUMN rightsChosenAt INTEGER NOT NULL DEFAULT 0";

/** To read what stands behind a long column, the engine walks through that in each row. Thousands may have left a group. */
const VIEWS_LAST = `
  ALTER TABLE groupMembers ADD COLUMN view TEXT;
  UPDATE groupMembers SET view = lastView WHERE lastView IS NOT NULL;
  ALTER TABLE groupMembers DROP COLUMN lastView;
  ALTER TABLE groupMembers RENAME COLUMN view TO lastView`;

/**
 * Devices that were here since the last change of PIN know it: the app has asked for it there. One that was away, as a
 * lost phone is, has yet to hear.
 */
const OWES_NEW_PIN = `
  ALTER TABLE devices ADD COLUMN owesNewPin INTEGER NOT NULL DEFAULT 0;
  UPDATE devices SET owesNewPin = 1 WHERE NOT connected AND lastSeen < (
    SELECT 1000 * unixepoch(profile ->> 'changedPinDT') FROM accounts WHERE number = account)`;

/**
 * A short post may wait for a thousand devices, and each copy takes up some 50 bytes of the file. They count before they
 * go: a post may go with its last one.
 */
const COPIES_COUNT = `
  CREATE TRIGGER groupCopyAdded AFTER INSERT ON groupCopies BEGIN
    UPDATE groupUse SET bytes = bytes + 50
    WHERE sender = (SELECT sender FROM groupPosts WHERE id = new.post);
  END;
  CREATE TRIGGER groupCopyRemoved BEFORE DELETE ON groupCopies BEGIN
    UPDATE groupUse SET bytes = bytes - 50
    WHERE sender = (SELECT sender FROM groupPosts WHERE id = old.post);
  END;
  UPDATE groupUse SET bytes = bytes + copies FROM (
    SELECT sender AS author, 50 * count(*) AS copies
    FROM groupCopies CROSS JOIN groupPosts ON id = post GROUP BY author
  ) WHERE sender = author`;

/**
 * A lost phone may have been here since, locked, and without a note of the change that outlasts a start. All devices are
 * told once more. Those that know the PIN have noted so, and don't ask for it.
 */
const NEW_PIN_ONCE_MORE = `
  UPDATE devices SET owesNewPin = 1
  WHERE account IN (SELECT number FROM accounts WHERE profile ->> 'changedPinDT' <> '')`;

/** A group may have hundreds of thousands of posts. These find the few that an event names. */
const POSTS_BY_NAME = `
  CREATE INDEX groupPostsByName ON groupPosts (groupId, created);
  CREATE INDEX groupPostsByAddedTime ON groupPosts (groupId, sender, addedTime) WHERE addedTime <> '';
  CREATE INDEX groupPostsReplaced ON groupPosts (groupId, type, sender)
  WHERE type IN ('REQUEST_ADD_USER', 'KEY_CHANGED', 'messageSeen')`;

/** By the network from which each stranger last wrote to the account: all of one network share a part of the space. */
const STRANGERS_BY_NETWORK = `
  ALTER TABLE inboxUse ADD COLUMN network TEXT NOT NULL DEFAULT '';
  DROP TRIGGER inboxItemAdded;
  CREATE TRIGGER inboxItemAdded AFTER INSERT ON inbox BEGIN
    INSERT INTO inboxUse (sender, account, isFromStranger, bytes)
    VALUES (new.sender, new.account, new.isFromStranger, octet_length(new.body))
    ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes;
  END`;

/** When somebody last used the chats on a device after typing the PIN there, as the device has told. */
const LAST_USE = "ALTER TABLE devices ADD COLUMN usedAt INTEGER NOT NULL DEFAULT 0";

/** Tens of thousands may have left a popular group. These find those who are in it, and the newest of the others. */
const MEMBERS_IN_ORDER = `
  CREATE INDEX groupMembersInside ON groupMembers (groupId) WHERE standing IN ('joined', 'invited');
  CREATE INDEX groupMembersOutside ON groupMembers (groupId)
  WHERE standing NOT IN ('joined', 'invited', 'none') OR request <> 'none'`;

/** Finds a group that was closed and still names those who had left it before. */
const GROUPS_ENDING = "CREATE INDEX chatGroupsEnding ON chatGroups (isDeleted) WHERE isDeleted = 2";

/** They had a 2 as `isDeleted`. */
const LEAVERS_OF_ENDED = `
  ALTER TABLE chatGroups ADD COLUMN namesLeavers INTEGER NOT NULL DEFAULT 0;
  DROP INDEX chatGroupsEnding;
  UPDATE chatGroups SET isDeleted = 1, namesLeavers = 1 WHERE isDeleted = 2;
  CREATE INDEX chatGroupsNamingLeavers ON chatGroups (namesLeavers) WHERE namesLeavers = 1`;

/**
 * Anybody may call a person, so nothing limits how many calls his log holds, and each of them counted as it was read. The
 * time stands beside the viewer now, to find his latest, and only so many are kept.
 */
const CALLS_IN_ORDER = `
  ALTER TABLE callViews ADD COLUMN at INTEGER NOT NULL DEFAULT 0;
  UPDATE callViews SET at = (SELECT createdAt FROM calls WHERE id = callId);
  CREATE INDEX callViewsInOrder ON callViews (viewer, at);
  DELETE FROM callViews WHERE rowid IN (SELECT place FROM (
    SELECT rowid AS place, row_number() OVER (PARTITION BY viewer ORDER BY at DESC) AS age FROM callViews)
    WHERE age > 5000)`;

/** A device's files wait in its box too: as many may wait there as messages. */
const FILE_CLAIMS_IN_BOXES = `
  CREATE TABLE newFileClaims (
    file TEXT NOT NULL REFERENCES files ON DELETE CASCADE,
    inboxId INTEGER NOT NULL REFERENCES devices (inboxId) ON DELETE CASCADE,
    account TEXT NOT NULL,
    conversationId TEXT NOT NULL,
    sender TEXT NOT NULL,
    created TEXT NOT NULL,
    heldUntil INTEGER,
    PRIMARY KEY (file, inboxId)
  ) WITHOUT ROWID;
  INSERT INTO newFileClaims
  SELECT file, inboxId, account, conversationId, sender, created, heldUntil
  FROM fileClaims JOIN devices USING (account, udid);
  DROP TRIGGER deviceForgotten;
  DELETE FROM fileClaims;
  DROP TABLE fileClaims;
  ALTER TABLE newFileClaims RENAME TO fileClaims;
  CREATE INDEX fileClaimsByBox ON fileClaims (inboxId, created);
  CREATE INDEX fileClaimsByChat ON fileClaims (account, conversationId, created);
  CREATE INDEX fileClaimsHeld ON fileClaims (heldUntil) WHERE heldUntil IS NOT NULL`;

/** Strangers can open any number of chats. This finds the newest of those that the account hasn't answered. */
const CHATS_UNANSWERED = `
  CREATE INDEX membersUnanswered ON members (account, isSpam)
  WHERE (isSpam OR isUnasked) AND NOT hasWritten AND NOT isDeleted`;

/** A push waits for its service in the memory alone. These are the chats whose word to a phone a stop has cut short. */
const PUSHES_OWED = `
  CREATE TABLE pushesOwed (
    account TEXT NOT NULL,
    udid TEXT NOT NULL,
    chatId TEXT NOT NULL,
    PRIMARY KEY (account, udid, chatId),
    FOREIGN KEY (account, udid) REFERENCES pushAddresses ON DELETE CASCADE
  ) WITHOUT ROWID`;

/** Whoever comes back to a group still has its chat, and `joinedAt` says only when he last joined. */
const GROUP_CHAT_SINCE = `
  ALTER TABLE groupMembers ADD COLUMN chatSince INTEGER NOT NULL DEFAULT 0;
  UPDATE groupMembers SET chatSince = joinedAt WHERE standing <> 'deleted' AND joinedAt > forgottenAt;
  ${VIEWS_LAST}`;

/** When no phone was served. A copy that is older than this table says it by its devices. */
const ABSENCES = `
  CREATE TABLE absences (since INTEGER NOT NULL, until INTEGER);
  INSERT INTO absences (since) SELECT max(lastSeen) FROM devices HAVING max(lastSeen) IS NOT NULL`;

const UNBLOCKED_AT = "ALTER TABLE contacts ADD COLUMN unblockedAt INTEGER NOT NULL DEFAULT 0";

/** Accounts that were closed before are still to leave their groups where a stop has cut that short. */
const FAREWELLS_OWED = `
  CREATE TABLE farewellsOwed (account TEXT PRIMARY KEY) WITHOUT ROWID;
  INSERT INTO farewellsOwed SELECT DISTINCT account FROM groupMembers JOIN accounts ON number = account
  WHERE state = 'closed'
  AND (standing <> 'deleted' OR request = 'pending' OR (joinedAt > 0 AND erasedUpTo < closedAt))`;

/**
 * Whoever was removed comes back by no earlier link. Of earlier removals nobody knows when that was, or who has ended the
 * friendship. They count as the owner's wish, and as made after his code, but before the personal links of the last days.
 * Only those who were friends once have a name here.
 */
const REMOVED_AT = `
  ALTER TABLE contacts ADD COLUMN removedAt INTEGER NOT NULL DEFAULT 0;
  UPDATE contacts SET removedAt = 1 WHERE NOT isFriend AND name <> '';
  ALTER TABLE links ADD COLUMN createdAt INTEGER NOT NULL DEFAULT 0;
  UPDATE links SET createdAt = expiresAt - 7 * 86400000 WHERE kind = 'share'`;

/** Of earlier returns nobody knows whether an admin has allowed them. They count as if one had. */
const ALLOWED_AT = `
  ALTER TABLE groupMembers ADD COLUMN allowedAt INTEGER NOT NULL DEFAULT 0;
  UPDATE groupMembers SET allowedAt = max(joinedAt, invitedAt);
  ${VIEWS_LAST}`;

/** Of earlier chats nobody knows how much was written there. It counts as more than anybody may take back. */
const ENTRIES_COUNTED = `
  ALTER TABLE chatTimes ADD COLUMN entries INTEGER NOT NULL DEFAULT 0;
  UPDATE chatTimes SET entries = 1000 WHERE lastWritten > 0`;

/**
 * Which files belong to a backup that is gone. Of those that were wiped before, the snapshot itself still lies there. Other
 * files without one may have come ahead of it.
 */
const GONE_BACKUPS = `
  CREATE TABLE goneBackups (
    account TEXT PRIMARY KEY,
    count INTEGER NOT NULL,
    hasFiles INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX goneBackupsByFiles ON goneBackups (hasFiles);
  ALTER TABLE backupObjects ADD COLUMN goneBefore INTEGER NOT NULL DEFAULT 0;
  INSERT INTO goneBackups SELECT account, 1, 1 FROM backups JOIN backupObjects USING (account)
  WHERE key = account || '/atlas.db' AND record ->> 'lastCreated' = ''`;

const largerLeast = (shelf: string, owner: string) => `
  ${["Added", "Resized", "Removed"].map((change) => `DROP TRIGGER ${shelf}${change};`).join(" ")}
  UPDATE storageUse SET bytes = bytes + more FROM (
    SELECT ${owner} AS owner, sum(16384 - max(coalesce(size, 0), 8192)) AS more FROM ${shelf}
    WHERE coalesce(size, 0) < 16384 GROUP BY 1)
  WHERE shelf = '${shelf}' AND account = owner;
  ${sizesFollowed(shelf, owner, 16384)}`;

/** A file system has a place for a file in each 16 kB or so. */
const PLACES_COUNTED = largerLeast("files", "owner") + largerLeast("backupObjects", "account");

/** Either of the two may name the same message, and only what its author has taken back goes. */
const TAKEN_BACK_BY_EACH = `
  CREATE TABLE newTakenBack (
    account TEXT NOT NULL,
    chatId TEXT NOT NULL REFERENCES conversations ON DELETE CASCADE,
    created TEXT NOT NULL,
    takenBackBy TEXT NOT NULL,
    at INTEGER NOT NULL,
    PRIMARY KEY (account, chatId, created, takenBackBy)
  ) WITHOUT ROWID;
  INSERT INTO newTakenBack SELECT account, chatId, created, takenBackBy, at FROM takenBack;
  DROP TABLE takenBack;
  ALTER TABLE newTakenBack RENAME TO takenBack;
  CREATE INDEX takenBackByAge ON takenBack (at)`;

const NAMES_NOBODY = "ALTER TABLE devices ADD COLUMN namesNobody INTEGER NOT NULL DEFAULT 0";

const FORMER_PINS = "ALTER TABLE devices ADD COLUMN formerReversedPin TEXT NOT NULL DEFAULT ''";

/** Nobody knows by now how those were replaced. */
const REPLACED_BY_PROOF = `
  ALTER TABLE devices ADD COLUMN replacedByProof INTEGER NOT NULL DEFAULT 0;
  UPDATE devices SET replacedByProof = 1 WHERE formerReversedPin <> ''`;

/** A query has to say these conditions word for word to be given the index. */
const TAKING_AWAY_FIRST = `
  CREATE INDEX inboxErasures ON inbox (inboxId)
  WHERE NOT kind GLOB 'message *' AND body ->> 'isErasure' IS TRUE;
  CREATE INDEX inboxTakingBack ON inbox (inboxId) WHERE kind = 'message deleteMessages'`;

/** Of those who have left before nobody knows when that was. */
const LEFT_AT = `
  ALTER TABLE groupMembers ADD COLUMN leftAt INTEGER NOT NULL DEFAULT 0;
  ${VIEWS_LAST}`;

/**
 * Whoever has left a group heard of what was erased until then, so an author's latest stamp isn't enough. Under no account,
 * an admin has erased everybody's messages.
 */
const ERASED_BEFORE_LEAVING = `
  CREATE TABLE groupErasers (
    groupId TEXT NOT NULL REFERENCES chatGroups ON DELETE CASCADE,
    account TEXT NOT NULL,
    upTo INTEGER NOT NULL,
    PRIMARY KEY (groupId, account, upTo)
  ) WITHOUT ROWID;
  INSERT INTO groupErasers SELECT id, '', erasedUpTo FROM chatGroups WHERE erasedUpTo > 0 AND NOT isDeleted;
  INSERT INTO groupErasers SELECT groupId, account, groupMembers.erasedUpTo FROM groupMembers
  JOIN chatGroups ON id = groupId WHERE groupMembers.erasedUpTo > 0 AND NOT isDeleted;
  CREATE INDEX groupMembersLeft ON groupMembers (groupId, leftAt) WHERE leftAt > 0`;

/** The absence without an end says when we were last here. A new server has none. */
const ROUNDS = `
  CREATE TABLE rounds (at INTEGER NOT NULL, grace INTEGER NOT NULL);
  INSERT INTO rounds SELECT coalesce(max(since), unixepoch() * 1000), 0 FROM absences
  WHERE until IS NULL`;

/** Whoever comes back to a group is still one who was told of what went before he left. */
const EMPTIED_BEFORE_LEAVING = `
  ALTER TABLE groupMembers ADD COLUMN emptiedUpTo INTEGER NOT NULL DEFAULT 0;
  UPDATE groupMembers SET emptiedUpTo = coalesce((
    SELECT max(upTo) FROM groupErasers WHERE groupErasers.groupId = groupMembers.groupId
    AND groupErasers.account = '' AND upTo > joinedAt AND upTo <= leftAt), 0) WHERE leftAt > 0;
  DELETE FROM groupErasers WHERE account = '';
  ${VIEWS_LAST}`;

/** Applied in order, each once. Add to the end; never change one that has been released. */
export const MIGRATIONS: readonly string[] = [
  ACCOUNTS,
  PEOPLE,
  MESSAGES,
  SERVICES,
  QUOTAS,
  RIGHTS_AND_SIZES,
  ERASURES,
  FILE_CLAIMS,
  UNASKED_CHATS,
  CHAT_TIMES,
  GROUPS,
  BACKUP_OBJECTS,
  PUSH_ADDRESSES,
  UNFINISHED_LINKS,
  INBOX_NUMBERS,
  NO_LONG_SCANS,
  UPLOAD_ATTEMPTS,
  FRIENDS_SINCE,
  FILES_BY_ID,
  MUTES_CHOSEN,
  INVITED_AT,
  SESSIONS_BY_DEVICE,
  GROUP_ERASURES,
  TAKEN_BACK,
  FOUND_BY_INDEX,
  SEEN_BY_ERASER,
  HELD_FILES,
  REPORTS_BY_ORIGIN,
  NO_VISITORS_VIEWS,
  CODES_BY_DEVICE,
  CALLS_BY_AGE,
  OFFICIAL_POSTS,
  NETWORKS_USE,
  GROUP_COPIES_IN_BOXES,
  RIGHTS_CHOSEN,
  VIEWS_LAST,
  OWES_NEW_PIN,
  COPIES_COUNT,
  NEW_PIN_ONCE_MORE,
  POSTS_BY_NAME,
  STRANGERS_BY_NETWORK,
  LAST_USE,
  MEMBERS_IN_ORDER,
  GROUPS_ENDING,
  LEAVERS_OF_ENDED,
  CALLS_IN_ORDER,
  FILE_CLAIMS_IN_BOXES,
  CHATS_UNANSWERED,
  PUSHES_OWED,
  GROUP_CHAT_SINCE,
  ABSENCES,
  UNBLOCKED_AT,
  FAREWELLS_OWED,
  REMOVED_AT,
  ALLOWED_AT,
  ENTRIES_COUNTED,
  GONE_BACKUPS,
  PLACES_COUNTED,
  TAKEN_BACK_BY_EACH,
  NAMES_NOBODY,
  FORMER_PINS,
  REPLACED_BY_PROOF,
  TAKING_AWAY_FIRST,
  LEFT_AT,
  ERASED_BEFORE_LEAVING,
  ROUNDS,
  EMPTIED_BEFORE_LEAVING,
];

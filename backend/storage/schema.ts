/** One step for each version of the data folder. Steps are only ever added. */
export const schemaSteps = [
  `CREATE TABLE accounts (
     id TEXT PRIMARY KEY,
     email TEXT NOT NULL UNIQUE,
     salt TEXT,
     verifier TEXT,
     isConfirmed INTEGER NOT NULL DEFAULT 0
   );
   CREATE TABLE tokens (
     hash TEXT PRIMARY KEY,
     kind TEXT NOT NULL,
     userId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     sessionId TEXT NOT NULL,
     expiresAt INTEGER NOT NULL
   );
   CREATE TABLE records (
     revision INTEGER PRIMARY KEY AUTOINCREMENT,
     userId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     vaultId TEXT NOT NULL,
     kind TEXT NOT NULL,
     id TEXT NOT NULL,
     receivedAt INTEGER NOT NULL,
     isDeleted INTEGER NOT NULL,
     body TEXT NOT NULL,
     UNIQUE (userId, vaultId, kind, id)
   );
   CREATE INDEX recordsByTime ON records (userId, vaultId, kind, isDeleted, receivedAt);
   CREATE TABLE imageBytes (
     userId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     vaultId TEXT NOT NULL,
     id TEXT NOT NULL,
     bytes BLOB NOT NULL,
     PRIMARY KEY (userId, vaultId, id)
   );
   CREATE TABLE shares (
     sharingUuid TEXT PRIMARY KEY,
     userId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     vaultId TEXT NOT NULL,
     kind TEXT NOT NULL,
     id TEXT NOT NULL
   );`,
  `CREATE TABLE assistantUsage (
     userId TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
     day TEXT NOT NULL,
     questions INTEGER NOT NULL,
     requests INTEGER NOT NULL
   );`,
  `CREATE TABLE googleGrants (
     userId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     vaultId TEXT NOT NULL,
     integrationId TEXT NOT NULL,
     email TEXT NOT NULL,
     sealedToken TEXT NOT NULL,
     PRIMARY KEY (userId, vaultId, integrationId)
   );
   CREATE TRIGGER forgetGoogleGrants AFTER INSERT ON records WHEN NEW.isDeleted BEGIN
     DELETE FROM googleGrants WHERE userId = NEW.userId AND (
       (NEW.kind = 'integrations' AND vaultId = NEW.vaultId AND integrationId = NEW.id)
       OR (NEW.kind = 'vaults' AND vaultId = NEW.id));
   END;`,
  `CREATE TABLE linearGrants (
     userId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     vaultId TEXT NOT NULL,
     id TEXT NOT NULL,
     sealed TEXT NOT NULL,
     PRIMARY KEY (userId, vaultId, id)
   );`,
  // What strangers may see of a record now stands beside its address. Where `link` is null they see nothing; where it
  // is empty, it is still to be worked out.
  `ALTER TABLE shares ADD COLUMN parentId TEXT;
   ALTER TABLE shares ADD COLUMN place;
   ALTER TABLE shares ADD COLUMN link TEXT;
   ALTER TABLE shares ADD COLUMN content TEXT;
   UPDATE shares SET link = '';
   CREATE INDEX sharesByRecord ON shares (userId, vaultId, kind, id);
   CREATE INDEX sharesByParent ON shares (userId, vaultId, kind, parentId);
   CREATE INDEX imagesByName ON records (userId, vaultId, json_extract(body, '$.name')) WHERE kind = 'images';`,
  // Works out anew what is public of all pages, now with the paths of their files, by which other pages may link them.
  `ALTER TABLE shares ADD COLUMN file TEXT;
   UPDATE shares SET link = '' WHERE link IS NOT NULL;`,
  // Remembers the addresses of deleted accounts' pages. They are still in other people's hands, and nobody may put a
  // page of their own there.
  `CREATE TABLE formerAddresses (sharingUuid TEXT PRIMARY KEY);
   CREATE TRIGGER keepFormerAddresses AFTER DELETE ON shares BEGIN
     INSERT OR IGNORE INTO formerAddresses VALUES (OLD.sharingUuid);
   END;
   CREATE TRIGGER refuseFormerAddresses BEFORE INSERT ON shares
   WHEN EXISTS (SELECT 1 FROM formerAddresses WHERE sharingUuid = NEW.sharingUuid) BEGIN
     SELECT RAISE(IGNORE);
   END;
   UPDATE shares SET parentId = NULL, place = NULL, content = NULL, file = NULL WHERE link IS NULL;
   UPDATE shares SET link = '' WHERE link IS NOT NULL;`,
  // Works out anew what is public of all pages, now without the access tokens that some texts hold.
  `UPDATE shares SET link = '' WHERE link IS NOT NULL;`,
  // The first revision of each start, and the last one before it. A revision between the two was given by a database
  // that was lost, before a backup took its place.
  `CREATE TABLE starts (first INTEGER PRIMARY KEY, before INTEGER NOT NULL);`,
  // Records that a device has sent back after a backup was put back: which lost revision they hold (`ReturnedRow`).
  `CREATE TABLE returned (
     userId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     vaultId TEXT NOT NULL,
     kind TEXT NOT NULL,
     id TEXT NOT NULL,
     lostRevision INTEGER NOT NULL,
     start INTEGER NOT NULL,
     unchangedAs INTEGER,
     PRIMARY KEY (userId, vaultId, kind, id)
   );`,
  // Also rows that were replaced since a start, and all of them with what they said (`Origin`).
  `DROP TABLE returned;
   CREATE TABLE origins (
     userId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     vaultId TEXT NOT NULL,
     kind TEXT NOT NULL,
     id TEXT NOT NULL,
     start INTEGER NOT NULL,
     revision INTEGER NOT NULL,
     knownStart INTEGER,
     body TEXT,
     PRIMARY KEY (userId, vaultId, kind, id, start)
   );
   CREATE TRIGGER forgetOrigins AFTER INSERT ON records WHEN NEW.isDeleted BEGIN
     DELETE FROM origins WHERE userId = NEW.userId AND (
       (vaultId = NEW.vaultId AND kind = NEW.kind AND id = NEW.id) OR (NEW.kind = 'vaults' AND vaultId = NEW.id));
   END;`,
  // Several rows for each record: `next` is the revision that went on from one. And starts that only devices know of,
  // since a backup was put back.
  `CREATE TABLE rowOrigins (
     userId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     vaultId TEXT NOT NULL,
     kind TEXT NOT NULL,
     id TEXT NOT NULL,
     next INTEGER NOT NULL,
     revision INTEGER NOT NULL,
     start INTEGER NOT NULL,
     body TEXT,
     PRIMARY KEY (userId, vaultId, kind, id, next, revision)
   );
   INSERT INTO rowOrigins
     SELECT userId, vaultId, kind, id, start, revision, ifnull(knownStart, start), body FROM origins;
   DROP TRIGGER forgetOrigins;
   DROP TABLE origins;
   CREATE TRIGGER forgetOrigins AFTER INSERT ON records WHEN NEW.isDeleted BEGIN
     DELETE FROM rowOrigins WHERE userId = NEW.userId AND (
       (vaultId = NEW.vaultId AND kind = NEW.kind AND id = NEW.id) OR (NEW.kind = 'vaults' AND vaultId = NEW.id));
   END;
   CREATE TABLE lostStarts (
     userId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
     first INTEGER NOT NULL,
     before INTEGER NOT NULL,
     PRIMARY KEY (userId, first)
   );`,
  // Works out anew what is public of all pages, now with the words that links to public pages have been given.
  `UPDATE shares SET link = '' WHERE link IS NOT NULL;`,
  // Pages that were published once have left their text here in the clear. Accounts without encryption keep theirs.
  `DELETE FROM rowOrigins WHERE ifnull(json_extract(body, '$.encryptedData'), '') = '' AND EXISTS (
     SELECT 1 FROM records
     WHERE userId = rowOrigins.userId AND vaultId = rowOrigins.vaultId AND kind = rowOrigins.kind AND id = rowOrigins.id
       AND isDeleted = 0 AND ifnull(json_extract(records.body, '$.encryptedData'), '') <> '');`,
  // Where no common text is known after a backup was put back, all that either side says stays.
  `DROP TRIGGER forgetOrigins;
   DROP TABLE rowOrigins;
   DROP TABLE lostStarts;`,
  // Works out anew what is public of all pages, now with the numbers that their files have beside others of their name.
  `UPDATE shares SET link = '' WHERE link IS NOT NULL;`,
  // Pictures no longer go in the same moment as their account (`DeletedPictures`). SQLite has no other way to take out
  // the reference than to copy all of them.
  `PRAGMA writable_schema = ON;
   UPDATE sqlite_schema SET sql = replace(sql, ' REFERENCES accounts ON DELETE CASCADE', '') WHERE name = 'imageBytes';
   PRAGMA writable_schema = RESET;`,
  // Works out anew what is public of all pages, now with phone numbers.
  `UPDATE shares SET link = '' WHERE link IS NOT NULL;`,
]

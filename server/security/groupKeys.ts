/** The server makes each group's key pair, and hands the private key to every member under his own. */
import { createECDH, createSecretKey, generateKeyPairSync, type KeyObject } from "node:crypto";
import { CURVE_NAME, pointOf, publicKeyOf } from "@/wire/keys";
import type { GroupKeyData } from "@/wire/socket/groups";
import { open, seal } from "../sealing";
import { secretIn } from "../secretFile";
import { type Settings, StartError } from "../settings";
import type { Store } from "../store";
import type { Group } from "../store/groups";

const SECRET_FILE = "group-keys.secret";
const SECRET_BYTES = 32;
/**
 * OpenSSL's name for P-256. It has to be the curve that the members' keys lie on, or no shared
 * secret comes out.
 */
const NODE_CURVE = "prime256v1";

const unsealed = (secret: KeyObject, { sealedKey }: Pick<Group, "sealedKey">) =>
  open(secret, Buffer.from(sealedKey, "base64"));

export function createGroupKeys(secret: KeyObject) {
  return {
    create(): Pick<Group, "publicKey" | "sealedKey"> {
      const pair = generateKeyPairSync("ec", { namedCurve: CURVE_NAME });
      // A JWK holds each coordinate at its full 32 bytes, so the two joined are 64 bytes, or 88
      // characters of base64, without the leading format byte of an uncompressed point.
      const { x = "", y = "" } = pair.publicKey.export({ format: "jwk" });
      const point = [x, y].map((coordinate) => Buffer.from(coordinate, "base64url"));
      const privateKey = pair.privateKey.export({ format: "der", type: "pkcs8" });
      return {
        publicKey: Buffer.concat(point).toString("base64"),
        sealedKey: seal(secret, privateKey.toString("base64")),
      };
    },

    /** `key` is empty for a member whose own key is none, as only a broken client announces it. */
    wrap(group: Group, memberKey: string): GroupKeyData {
      const { id: groupId, publicKey } = group;
      const privateKey = unsealed(secret, group);
      if (!privateKey) throw new Error("A group's private key can't be opened");
      // A new key pair for each wrap. The member gets only its public half, from which he derives
      // the same shared secret with his own private key.
      const once = createECDH(NODE_CURVE);
      const sPublicKey = publicKeyOf(once.generateKeys());
      try {
        const shared = createSecretKey(once.computeSecret(pointOf(memberKey)));
        return { groupId, publicKey, sPublicKey, key: seal(shared, privateKey) };
      } catch {
        // An empty or malformed member key ends here, so one member's bad key doesn't fail the
        // call for whoever hands out the others.
        return { groupId, publicKey, sPublicKey, key: "" };
      }
    },
  };
}

export type GroupKeys = ReturnType<typeof createGroupKeys>;

export function openGroupKeys({ groupSecret, dataFolder }: Settings, { groups }: Store): GroupKeys {
  const secret = createSecretKey(groupSecret ?? secretIn(dataFolder, SECRET_FILE), "hex");
  const newest = groups.newest();
  // Has to come before the size check, whose advice to delete the file would cost existing groups
  // their keys. Only the newest group is tried.
  if (newest && unsealed(secret, newest) === null) {
    throw new StartError(
      `The keys of this server's groups lie under another secret. Bring back ${SECRET_FILE}, or name the secret with YARVO_GROUP_SECRET.`,
    );
  }
  // Decoding hex stops at the first character that is no hex digit: a slip in the 21st of 64
  // digits leaves 10 bytes instead of 32, and is noticed here.
  if (secret.symmetricKeySize !== SECRET_BYTES) {
    throw new StartError(
      groupSecret === null
        ? // A full disk at the first start cuts it short.
          `${SECRET_FILE} is damaged. Delete it: there is no group yet that needs it.`
        : "YARVO_GROUP_SECRET needs 64 hex digits.",
    );
  }
  return createGroupKeys(secret);
}

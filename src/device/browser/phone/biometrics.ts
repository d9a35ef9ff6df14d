import { fromBase64, toBase64 } from "@/wire/bytes";
import { randomBytes } from "../../shared/ciphers";
import type { Section } from "../../shared/keyValues";
import type { Biometrics } from "../../types";

const PASSKEY = "biometricPasskey";
const TIMEOUT_MS = 60_000;
const ALGORITHMS = { es256: -7, rs256: -257 };
const FLAGS_AT = 32;
const USER_VERIFIED = 0x04;

/** The id of the passkey that answered, when the phone says that it recognised its owner. */
function verifiedId(credential: Credential | null): string | undefined {
  if (!(credential instanceof PublicKeyCredential)) return undefined;
  const { response } = credential;
  let data = new ArrayBuffer(0);
  if (response instanceof AuthenticatorAssertionResponse) data = response.authenticatorData;
  if (response instanceof AuthenticatorAttestationResponse) data = response.getAuthenticatorData();
  const flags = new Uint8Array(data)[FLAGS_AT] ?? 0;
  return flags & USER_VERIFIED ? toBase64(new Uint8Array(credential.rawId)) : undefined;
}

const enrol = () =>
  navigator.credentials.create({
    publicKey: {
      challenge: randomBytes(32),
      rp: { name: "Yarvo" },
      // The phone lists its passkeys, so this one names no account.
      user: { id: randomBytes(16), name: "Yarvo", displayName: "Yarvo" },
      pubKeyCredParams: Object.values(ALGORITHMS).map((alg) => ({ type: "public-key", alg })),
      authenticatorSelection: {
        authenticatorAttachment: "platform",
        residentKey: "discouraged",
        userVerification: "required",
      },
      timeout: TIMEOUT_MS,
    },
  });

const recognise = (id: string) =>
  navigator.credentials.get({
    publicKey: {
      challenge: randomBytes(32),
      allowCredentials: [{ type: "public-key", id: fromBase64(id), transports: ["internal"] }],
      userVerification: "required",
      timeout: TIMEOUT_MS,
    },
  });

export function createBiometrics(installation: Section): Biometrics {
  const isAvailable = async () =>
    "PublicKeyCredential" in globalThis &&
    PublicKeyCredential.isUserVerifyingPlatformAuthenticatorAvailable();

  async function verifyOwner(known: string | undefined): Promise<boolean> {
    if (known) return verifiedId(await recognise(known)) === known;
    const enrolled = verifiedId(await enrol());
    installation.set(PASSKEY, enrolled);
    return enrolled !== undefined;
  }

  return {
    isSupported: async () =>
      (await isAvailable())
        ? { available: true, biometryType: "Biometrics" }
        : { available: false },
    async authenticateBiometric() {
      // Read before the prompt: if the passkey is forgotten while a slow prompt is open, that
      // prompt mustn't make one beside the new.
      const known = installation.get(PASSKEY);
      try {
        return { status: (await isAvailable()) && (await verifyOwner(known)) ? "ok" : "error" };
      } catch (error) {
        // Every refusal, a cancel included, comes as one of these.
        if (error instanceof DOMException) return { status: "error" };
        throw error;
      }
    },
    forgetBiometric: () => installation.keep(PASSKEY, undefined),
  };
}

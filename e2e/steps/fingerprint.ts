import type { Phone } from "../harness/phone";

/** From now until its next restart the phone recognises whoever touches it as its owner. */
export async function giveFingerprintReader(phone: Phone) {
  const session = await phone.page.context().newCDPSession(phone.page);
  await session.send("WebAuthn.enable");
  const { authenticatorId } = await session.send("WebAuthn.addVirtualAuthenticator", {
    options: {
      protocol: "ctap2",
      transport: "internal",
      hasUserVerification: true,
      isUserVerified: true,
    },
  });
  return { session, authenticatorId };
}

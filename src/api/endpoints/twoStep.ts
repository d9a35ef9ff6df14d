import { TAKEOVER_DEADLINE_MS } from "../requests/http";
import { path } from "../requests/path";
import { accepted, reply } from "../requests/reply";
import { ownerPost, provenPost } from "../requests/userForms";

export const sendCodeToEmailV2 = ({ email }: { email: string }) =>
  reply(ownerPost("UsersRecovery/sendmailcd", { email: email.toLowerCase() }));

/** Switches two-step verification on. `code` is the digest of the mailed code. */
export const verifyEmailCodeV2 = (body: { email: string; code: string }) =>
  reply(provenPost("UsersRecovery/verifyem", body));

export const sendCodeToEmailFromLoginV2 = () => reply(ownerPost("UsersRecovery/getcode"));

/** Passes the second step of a sign-in. `code` is the digest of the mailed code. */
export const verfiyEmailCodeFromLoginV2 = (body: { code: string }) =>
  reply(ownerPost("UsersRecovery/verifycm", body, TAKEOVER_DEADLINE_MS));

export const disableTwoFactor = (userNumber: string) =>
  accepted(provenPost(path`UsersRecovery/removenumber?userNumber=${userNumber}`));

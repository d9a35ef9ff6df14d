import { path } from "../requests/path";
import { accepted, reply } from "../requests/reply";
import { ownerPost, post, provenPost } from "../requests/userForms";

export const sendCodeToEmailV2 = ({ email }: { email: string }) =>
  reply(ownerPost("UsersRecovery/sendmailcd", { email: email.toLowerCase() }));

/** Switches two-step verification on. `code` is the digest of the mailed code. */
export const verifyEmailCodeV2 = (body: { email: string; code: string }) =>
  reply(provenPost("UsersRecovery/verifyem", body));

export const sendCodeToEmailFromLoginV2 = () => reply(ownerPost("UsersRecovery/getcode"));

/** Passes the second step of a sign-in. `code` is the digest of the mailed code. */
export const verfiyEmailCodeFromLoginV2 = (body: { code: string }) =>
  reply(ownerPost("UsersRecovery/verifycm", body));

export const disableTwoFactor = (userNumber: string) =>
  accepted(provenPost(path`UsersRecovery/removenumber?userNumber=${userNumber}`));

// The first version of the e-mail codes, and codes by phone. The local server answers none of them.

export const sendCodeToEmail = ({ email }: { email: string }) =>
  reply(ownerPost("UsersRecovery/sendmail", { email: email.toLowerCase() }));

export const verifyEmailCode = (body: object) =>
  reply(ownerPost("UsersRecovery/verifyemail", body));

export const sendCodeToEmailFromLogin = () => reply(post("UsersRecovery/getcodemail"));

export const verfiyEmailCodeFromLogin = (body: object) =>
  reply(post("UsersRecovery/verifycodemailed", body));

export const sendMobileCode = ({ phoneNumber }: { phoneNumber: string }) =>
  reply(ownerPost("Users/getcode", { PhoneNumber: phoneNumber }));

export const verifyPhoneCode = ({ securityCode }: { securityCode: string }) =>
  reply(ownerPost("Users/verifycode", { securityCode }));

export const twoFactorAuth = (proof: { phoneNumber: string; securityCode: string }) =>
  reply(
    ownerPost("users/tfbynum", {
      PhoneNumber: proof.phoneNumber,
      securityCode: proof.securityCode,
    }),
  );

export const SendLogin2FACode = () => reply(post("Users/sendtfcodep"));

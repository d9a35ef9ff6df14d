import * as z from "zod/mini";
import { tokenFirstPost } from "../requests/deviceForms";
import { reply } from "../requests/reply";
import { ownerPost, post } from "../requests/userForms";

const isTaken = z.transform(Boolean);

/** The candidate is free only when the reply is "ok" and its `data` false. */
export const verifyLoginID = (loginID: string) =>
  reply(post("users/verifylid", { loginID }), isTaken);

/** As `verifyLoginID`, before there is an account. */
export const verifyLoginIDForNewUser = (loginID: string) =>
  reply(tokenFirstPost("users/vloginid", { loginID }), isTaken);

export const setLoginID = (loginID: string) => reply(ownerPost("users/createid", { loginID }));

export const editLoginID = (loginID: string, newID: string) =>
  reply(ownerPost("users/editid", { loginID, newID }));

export const allocateLoginID = (body: object) => reply(tokenFirstPost("numbers/reserveylid", body));

import * as z from "zod/mini";
import { reply } from "../requests/reply";
import { ownerPost, post } from "../requests/userForms";

export const isTaken = z.transform(Boolean);

/** The candidate is free only when the reply is "ok" and its `data` false. */
export const verifyLoginID = (loginID: string) =>
  reply(post("users/verifylid", { loginID }), isTaken);

export const setLoginID = (loginID: string) => reply(ownerPost("users/createid", { loginID }));

export const editLoginID = (loginID: string, newID: string) =>
  reply(ownerPost("users/editid", { loginID, newID }));

import type { ApiReply } from "@/wire/records/account";
import * as asDevice from "../requests/deviceForms";
import { reply } from "../requests/reply";
import * as asUser from "../requests/userForms";

// For paths that only become known at run time. Their values must go through the `path` template.

function answered<Args extends unknown[]>(form: (...args: Args) => Promise<unknown>) {
  return (...args: Args): Promise<ApiReply> => reply(form(...args));
}

export const get = answered(asUser.get);
export const post = answered(asUser.post);
export const put = answered(asUser.put);
export const nodejsGet = answered(asUser.nodejsGet);
export const nodejsPost = answered(asUser.nodejsPost);
export const friendsGet = answered(asUser.friendsGet);
export const friendsPost = answered(asUser.friendsPost);
export const unAuthGet = answered(asDevice.unAuthGet);
export const unAuthPost = answered(asDevice.unAuthPost);

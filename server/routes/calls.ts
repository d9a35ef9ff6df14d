/*
 * Lets an account page through its call history, rename the other party of its calls, and delete
 * one record or all of them; each store call is given the account of the caller, never one from
 * the request.
 */
import { z } from "zod";
import * as field from "../http/fields";
import { callRecord } from "../views/call";
import type { Workplace } from "./family";

export function callRoutes(workplace: Workplace): void {
  const { shared } = workplace;
  const { calls } = workplace.store;

  // Pages count from 1, so page 3 of size 50 skips (3 - 1) * 50 = 100 calls.
  shared.user(
    "GET getAllCallMetaData/:size/:page",
    z.object({ size: field.count.max(500), page: field.count.min(1) }),
    ({ size, page }, { account }) =>
      calls
        .latest(account, size, (page - 1) * size)
        .map((call) => callRecord(workplace, call, account)),
  );

  shared.user(
    "POST callMetaData/updateName",
    z.object({ otherNumber: field.userNumber, name: field.personName }),
    ({ otherNumber, name }, { account }) => calls.rename(account, otherNumber, name),
  );

  shared.user(
    "GET deleteAllMyCallRecord",
    field.nothing,
    (_, { account }) => calls.removeAll(account),
    { also: ["closed"] },
  );

  shared.user(
    "GET deleteCallRecord/:id",
    z.object({ id: field.text().trim() }),
    ({ id }, { account }) => calls.remove(account, id),
  );
}

/*
 * Tells a caller whether a login ID is free and lets a signed-in account take one. Asking and
 * taking both go through `isTaken`, so they follow one rule. An ID reported as free isn't held for
 * the caller, so `take` looks again before it writes.
 */
import { z } from "zod";
import * as field from "../../http/fields";
import type { UserCaller } from "../../http/router";
import { refuse } from "../../refusal";
import type { Guesser } from "../../security/attempts";
import type { Workplace } from "../family";
import { changeRecord } from "./changeRecord";

/**
 * `anna.b-1` passes. `anna..b1` fails, since a dot needs another character on both sides, and
 * `1234567` fails for want of a non-digit.
 */
const loginId = field
  .text(32)
  .min(7)
  .regex(/^[\w-]+(\.[\w-]+)*$/, "expected letters, digits, _ and -, with single dots between")
  .regex(/\D/, "digits alone would be a user number");

const candidate = z.object({ loginID: loginId });

export function loginIdRoutes(workplace: Workplace): void {
  const { main, store, lookups } = workplace;

  /** The caller's own ID counts as free: it may be written in another way, or saved once more. */
  function isTaken(id: string, caller: Pick<Guesser, "address" | "udid"> & { account?: string }) {
    const holder = lookups.byLoginId(caller, id);
    // Without an `account` on the caller, as for a device that isn't signed in, whoever holds the
    // ID counts as somebody else.
    return holder !== null && holder.number !== caller.account;
  }

  function take(id: string, caller: UserCaller): void {
    if (isTaken(id, caller)) refuse("login_id_taken");
    changeRecord(workplace, caller, () => store.accounts.setLoginId(caller.account, id));
  }

  /** Empty when the ID is free. */
  const check = (
    { loginID }: z.infer<typeof candidate>,
    caller: Pick<Guesser, "address" | "udid">,
  ) => (isTaken(loginID, caller) ? "login_id_taken" : "");

  main.device("POST users/vloginid", candidate, check);
  main.user("POST users/verifylid", candidate, check);
  main.user("POST users/createid", candidate, ({ loginID }, caller) => take(loginID, caller));
  main.user("POST users/editid", z.object({ newID: loginId }), ({ newID }, caller) =>
    take(newID, caller),
  );
}

import { z } from "zod";
import * as field from "../../http/fields";
import { refuse } from "../../refusal";
import type { Asker } from "../../security/lookups";
import type { Workplace } from "../family";

const loginId = field
  .text(32)
  .min(7)
  .regex(/^[\w-]+(\.[\w-]+)*$/, "expected letters, digits, _ and -, with single dots between")
  .regex(/\D/, "digits alone would be a user number");

const candidate = z.object({ loginID: loginId });

export function loginIdRoutes({ main, store, lookups }: Workplace): void {
  /** Empty when the ID is free. */
  const check = ({ loginID }: z.infer<typeof candidate>, { address }: { address: string }) =>
    lookups.byLoginId(address, loginID) ? "login_id_taken" : "";

  function take({ account, address }: Asker, id: string): void {
    const holder = lookups.byLoginId(address, id);
    if (holder && holder.number !== account) refuse("login_id_taken");
    store.accounts.setLoginId(account, id);
  }

  main.device("POST users/vloginid", candidate, check);
  main.user("POST users/verifylid", candidate, check);
  main.user("POST users/createid", candidate, ({ loginID }, caller) => take(caller, loginID));
  main.user("POST users/editid", z.object({ newID: loginId }), ({ newID }, caller) =>
    take(caller, newID),
  );
}

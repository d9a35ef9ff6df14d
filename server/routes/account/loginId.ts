import { z } from "zod";
import * as field from "../../http/fields";
import { refuse } from "../../refusal";
import { createLimiter } from "../../security/limiter";
import { MINUTE } from "../../time";
import type { Workplace } from "../family";

/** The app asks while one types. */
const CHECKS_PER_MINUTE = 120;

const loginId = field
  .text(32)
  .min(7)
  .regex(/^[\w-]+(\.[\w-]+)*$/, "expected letters, digits, _ and -, with single dots between")
  .regex(/\D/, "digits alone would be a user number");

const candidate = z.object({ loginID: loginId });

export function loginIdRoutes({ main, store }: Workplace): void {
  const checks = createLimiter(CHECKS_PER_MINUTE, MINUTE);

  /** Empty when the ID is free. */
  function check({ loginID }: z.infer<typeof candidate>, { address }: { address: string }) {
    checks.spend(address);
    return store.accounts.findByLoginId(loginID) ? "login_id_taken" : "";
  }

  function take(account: string, id: string): void {
    const holder = store.accounts.findByLoginId(id);
    if (holder && holder.number !== account) refuse("login_id_taken");
    store.accounts.setLoginId(account, id);
  }

  main.device("POST users/vloginid", candidate, check);
  main.user("POST users/verifylid", candidate, check);
  main.user("POST users/createid", candidate, ({ loginID }, { account }) => take(account, loginID));
  main.user("POST users/editid", z.object({ newID: loginId }), ({ newID }, { account }) =>
    take(account, newID),
  );
}

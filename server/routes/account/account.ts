import { z } from "zod";
import { recordFrom } from "@/wire/json";
import { isBorrowedName } from "@/wire/names";
import { eachOf, SENT, settingsWith } from "@/wire/settingViews";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import type { RouteOptions, UserCaller } from "../../http/router";
import { refuse } from "../../refusal";
import { announceKey } from "../../security/secondStep";
import { leaveSession, unlinkDevice } from "../../security/sessions";
import type { StoredFile } from "../../store/files";
import type { Patch } from "../../store/patch";
import type { Profile } from "../../store/profile";
import { accountRecord } from "../../views/account";
import type { Workplace } from "../family";
import { changeRecord } from "./changeRecord";
import { present, presentUnlessNew, provePresent, provePresentUnlessNew } from "./proofs";

/** The app finishes signing in before it asks for the mailed code. */
export const WHILE_SIGNING_IN: RouteOptions = { also: ["secondStep"] };

/**
 * All that a client may set. Signing in sends the app's whole record; whatever isn't listed (number,
 * tokens, secrets, picture, recovery flags) is dropped.
 */
const settings = z.object({
  ...eachOf(SENT, {
    flag: () => optional(field.flag),
    text: () => optional(field.textOrNumber(500)),
    count: () => optional(field.count),
    permission: () => optional(field.permission),
  }),
  // Dropped, not refused: whoever has had such a name for long must still get in.
  userName: optional(field.personName.min(1)).transform((name) =>
    name && isBorrowedName(name) ? undefined : name,
  ),
});

const update = z.object({
  ...presentUnlessNew.shape,
  ...field.deviceDetails.shape,
  ...settings.shape,
  publicKey: optional(field.publicKey),
  ImageData: optional(field.thumbnail),
});

/** The settings in `input`, under their stored names. */
function settingsIn(input: Record<string, unknown>): Patch<Profile> {
  const names = Object.entries(SENT);
  return Object.fromEntries(names.map(([name, { from }]) => [from, input[name]]));
}

const PROTECTED = settingsWith("needsPassword");

/** Routes that set one flag: the path, the field of the body, the setting. */
const SWITCHES = [
  ["users/reversepin", "Reversepin", "isReversePinEnabled"],
  ["users/dmenabled", "status", "isDecoyMode"],
  ["users/mutestatus", "IsEnable", "enableMessageNotification"],
  ["users/namestatus", "status", "hideNameInPush"],
  ["users/mktmode", "IsSubscribe", "enableMkt"],
] as const satisfies [string, string, keyof Profile][];

export function accountRoutes(workplace: Workplace): void {
  const { main, store } = workplace;

  /**
   * Nobody but the owner may replace the account's key, since what friends write would reach only its new holder,
   * nor a setting that needs the password.
   */
  async function proveFor(
    change: Patch<Profile> & { publicKey?: string | undefined },
    caller: UserCaller,
    proof: z.infer<typeof presentUnlessNew>,
  ): Promise<void> {
    const { publicKey, profile } = store.accounts.get(caller.account);
    const isNews = <Value>(value: Value | undefined, present: Value) =>
      value !== undefined && value !== present;
    const isProtected =
      isNews(change.publicKey, publicKey) ||
      PROTECTED.some((name) => isNews(change[name], profile[name]));
    // Before the mailed code has come, the key only waits for it, and settings are dropped.
    if (isProtected && caller.standing === "full") {
      await provePresentUnlessNew(workplace, caller, proof);
    }
  }

  main.user(
    "GET users",
    field.nothing,
    (_, caller) => accountRecord(workplace, caller),
    WHILE_SIGNING_IN,
  );

  main.user(
    "PUT users",
    update,
    async (input, caller) => {
      const { publicKey } = input;
      const chosen = settingsIn(input);
      await proveFor({ ...chosen, publicKey }, caller, input);
      const { account, standing } = caller;
      const isHiding = () => store.accounts.get(account).profile.hideLastSeen;
      const wasHiding = isHiding();
      store.transaction(() => {
        store.devices.describe(caller, field.deviceDetails.parse(input));
        if (publicKey) announceKey(workplace, caller, publicKey);
        if (standing !== "full") return;
        changeRecord(workplace, caller, () =>
          store.accounts.update(account, {
            ...chosen,
            // Phones compare with the decoy's digest, so it can't be salted, and goes once the decoy is off.
            ...(input.IsEnticeKey === false && { enticeKey: "" }),
            thumbBase64: input.ImageData,
          }),
        );
      });
      if (isHiding() !== wasHiding) workplace.events.emit("hidingChanged", caller);
      return accountRecord(workplace, caller);
    },
    WHILE_SIGNING_IN,
  );

  main.user(
    "POST settings/keychange",
    presentUnlessNew.extend({ publicKey: field.publicKey }),
    async (input, caller) => {
      await proveFor({ publicKey: input.publicKey }, caller, input);
      announceKey(workplace, caller, input.publicKey);
    },
    WHILE_SIGNING_IN,
  );

  for (const [path, name, setting] of SWITCHES) {
    const shape = z.object({ [name]: field.flag, ...presentUnlessNew.shape });
    main.user(`POST ${path}`, shape, async (input, caller) => {
      const change = { [setting]: recordFrom(input)[name] === true };
      await proveFor(change, caller, presentUnlessNew.parse(input));
      changeRecord(workplace, caller, () => store.accounts.update(caller.account, change));
    });
  }

  main.user("GET users/clrmissedcount", field.nothing, (_, { account }) =>
    store.accounts.update(account, { missedCalls: 0 }),
  );

  main.user(
    "POST users/logoutsync",
    z.object({ staysHeld: optional(field.flag) }),
    (input, caller) => leaveSession(workplace, caller, input),
    {
      also: ["secondStep", "moved", "closed"],
    },
  );

  /** A large backup takes longer than a phone waits for its answer. */
  function removeFiles(account: string, files: StoredFile[]): void {
    const removal = store.files.remove(files).then(() => store.backupObjects.removeAll(account));
    workplace.underWay.follow(removal).catch((error: unknown) => {
      // What is left goes after the next start.
      if (workplace.underWay.stopping.aborted) return;
      workplace.settings.reportFault("Removing a closed account's files", error);
    });
  }

  // What apps ask for that are still open from an earlier release, without the password.
  main.user("GET users/deactive", field.nothing, () => refuse("not_possible"));

  main.user("POST users/deactive", present, async (input, caller) => {
    await provePresent(workplace, caller, input);
    const { account, udid } = caller;
    // The files' rows go with the account. A server that is killed then removes the files at its next start.
    const files = [
      ...store.files.ownedBy(account, "profilePicture"),
      ...store.files.ownedBy(account, "debugLog"),
    ];
    const others = store.devices.holding(account).filter((device) => device.udid !== udid);
    store.transaction(() => {
      for (const device of others) unlinkDevice(workplace, device);
      store.closeAccount(account);
    });
    workplace.events.emit("standingsChanged", { account });
    removeFiles(account, files);
  });
}

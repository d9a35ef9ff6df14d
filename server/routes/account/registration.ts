/*
 * Takes a device from its bare ID to a signed-in account. It gets a device token, is offered
 * numbers, reserves one and registers with it. Registration needs a number reserved for the same
 * device, and checks that again when it writes. New accounts are limited by address, and beyond
 * that limit devices draw for a few further places.
 */
import { z } from "zod";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import type { RateName } from "../../limits";
import { refuse } from "../../refusal";
import type { Guesser } from "../../security/attempts";
import { hashPin } from "../../security/credentials";
import { createDraws } from "../../security/draws";
import type { Claimant } from "../../security/lookups";
import { startSession } from "../../security/sessions";
import { type DeviceRef, holdsAccount } from "../../store/devices";
import { HOUR } from "../../time";
import type { Workplace } from "../family";

const NUMBERS_OFFERED = 5;

/**
 * Apart from `registration` because `register` parses the input with it again. That strips the
 * password, PIN and key from what is stored as the profile.
 */
const profile = z.object({
  userName: field.ownName,
  pinStatus: field.pinLength,
  appVersion: optional(field.text()),
  deviceModel: optional(field.text()),
  allowCalls: optional(field.permission),
  allowVideoCalls: optional(field.permission),
  allowMessages: optional(field.permission),
  allowGroupsInvitation: optional(field.permission),
  allowVoiceNotes: optional(field.permission),
  callingMedium: optional(field.text()),
  callNotificationSound: optional(field.text()),
  hideNameInPush: optional(field.flag),
});

const registration = z.object({
  ...field.deviceDetails.shape,
  ...profile.shape,
  userNumber: field.userNumber,
  publicKey: field.publicKey,
  password: field.digest,
  pin: field.pinPair,
});

export function registrationRoutes(workplace: Workplace): void {
  const { main, store, guard, limiter } = workplace;

  // Made once for all the routes, so that asking for a place and taking it work on the same draws.
  const draws = createDraws();

  /** Whether the address has its shares left, or the device has won a place among the few beyond them. */
  function requirePlace({ address, udid }: Claimant, ...others: RateName[]): RateName {
    const shares: RateName[] = ["accountsByAddress", ...others];
    // Only names the rate to be counted and counts nothing itself, so `numbers/allocate` can ask
    // without using up an account's place.
    if (shares.every((share) => limiter.hasLeft(share, address))) return "accountsByAddress";
    // With a limit of 4 this is a quarter of an hour.
    const every = HOUR / limiter.most("accountsOnceSpent");
    if (!draws.ask(address, udid, every)) {
      limiter.tell("accountsOnceSpent");
      refuse("too_many_accounts");
    }
    // Winning the draw isn't enough: the limit for these further places still applies.
    limiter.check("accountsOnceSpent", address);
    return "accountsOnceSpent";
  }

  /** What this returns gives the place back. */
  function takePlace({ address, udid }: Guesser): () => void {
    // `requirePlace` runs first, and if it refuses, nothing has been counted or taken.
    const uncount = limiter.count(requirePlace({ address, udid }), address);
    const giveBack = draws.take(address, udid);
    return () => {
      uncount();
      giveBack();
    };
  }

  main.open("POST auth/device", z.object({ udid: field.ownId }), ({ udid }) => {
    if (store.devices.isBlocked(udid)) refuse("device_blocked");
    return store.tokens.issueToDevice(udid);
  });

  // These are suggestions. `numbers/allocate` takes none of them from the caller, but reserves the
  // number that the store gives it.
  main.device("GET numbers", field.nothing, () =>
    Array.from({ length: NUMBERS_OFFERED }, store.numbers.findFree),
  );

  main.device("POST numbers/allocate", field.nothing, (_, { udid, address }) => {
    // Told now, before a name and a PIN have been chosen for nothing.
    requirePlace({ address, udid }, "numbersByAddress");
    limiter.count("numbersByAddress", address);
    return { userNumber: store.numbers.reserve(udid) };
  });

  main.device(
    "POST users/releasenum",
    z.object({ UserNumber: field.userNumber }),
    ({ UserNumber }, { udid }) => store.numbers.release(UserNumber, udid),
  );

  main.device(
    "POST users/register",
    registration,
    async (input, { udid, address, waits }) => {
      const claim = { account: input.userNumber, udid, address, waits };
      // The device already has the account when the answer to its first try was lost.
      if (holdsAccount(store.devices.find(claim))) {
        // The password stands in for the reservation, which the first try has used up. No second
        // place is taken.
        await guard.stored.password(claim, input.password);
      } else {
        requireReserved(claim);
        // Taken after the reservation is checked, so a request without one costs no place, and
        // before the slow hashing.
        const giveBack = takePlace(claim);
        // Only a failure to register gives the place back. Once the account exists it stays
        // counted, even if the session below can't be started.
        await register(input, claim).catch((error: unknown) => {
          giveBack();
          throw error;
        });
      }
      return { authToken: startSession(workplace, claim) };
    },
    { refusesInWords: true },
  );

  function requireReserved({ account, udid }: DeviceRef): void {
    if (!store.numbers.isReserved(account, udid)) refuse("number_not_reserved");
  }

  async function register(input: z.infer<typeof registration>, claim: Guesser): Promise<void> {
    const { account: number, udid } = claim;
    // Hashed before the transaction, which can't wait for it. The reservation may be gone by the
    // time this is done.
    const hashes = await hashPin(workplace, claim, input.pin, input.password);
    store.transaction(() => {
      // Once more: the same request may have come twice.
      requireReserved(claim);
      // Of two equal requests, the second finds no reservation after this and is refused before it
      // creates anything.
      store.numbers.release(number, udid);
      store.accounts.create(number, input.publicKey, profile.parse(input));
      store.secrets.save(number, hashes);
      store.devices.setRole(claim, "primary");
      store.devices.describe(claim, field.deviceDetails.parse(input));
    });
  }
}

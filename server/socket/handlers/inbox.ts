import { z } from "zod";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import * as field from "../../http/fields";
import { listIn } from "../../input";
import { isToErase } from "../../security/sessions";
import { inStretches } from "../../steps";
import { holdsAccount } from "../../store/devices";
import type { Hub } from "../hub";
import { type Router, WHILE_LEAVING } from "../line/router";
import { CONTENT } from "../post/rules";

const deletion = z.object({ id: field.textOrNumber(), conversationId: field.text() });

/** One bad entry doesn't cost the others their deletion. */
const deletions = z
  .unknown()
  .transform(listIn)
  .pipe(z.array(deletion.nullable().catch(null)))
  .transform((entries) => entries.filter((entry) => entry !== null));

const fileReference = z.object({
  messageId: field.textOrNumber(),
  conversationId: field.optional(field.text()),
  sender: field.optional(field.userNumber),
});

const accountNumbers = z.union([field.numberList, z.array(field.userNumber).max(100)]);

export function inboxHandlers(router: Router, hub: Hub): void {
  const { store, keptFiles } = hub;
  const { inbox, devices } = store;

  router.on(
    EScoketEvents.DELETE_MULTIPLE_MESSAGES,
    deletions,
    // Thousands may be named, and each as large as a message may be.
    (items, caller) =>
      inStretches(items, ({ id, conversationId }) => inbox.remove(caller, id, conversationId)),
    WHILE_LEAVING,
  );

  router.on(
    EScoketEvents.DELETE_USER_PRIVACY,
    z.object({ messageId: field.textOrNumber() }),
    ({ messageId }, caller) => {
      // What waits for its turn on the line counts as handed over, and the device can't mean that.
      const isAwaited = hub.connections
        .ofDevice(caller)
        .some(({ line }) => line.departures.hasWaiting(messageId));
      if (!isAwaited) inbox.removeHandedOver(caller, messageId, EMsgTypes.userPrivacy);
    },
  );

  router.on(
    "removeFileReference",
    fileReference,
    ({ messageId: created, conversationId, sender }, caller) =>
      keptFiles.release(caller, { created, conversationId, sender }),
    WHILE_LEAVING,
  );

  // Nothing is kept for these events: a repeated message replaces the first one by its name.
  for (const event of [EScoketEvents.DELIVERY_ACKNOWLEDGEMENT, EScoketEvents.UPDATE_SENT_STATUS]) {
    router.on(event, z.unknown(), () => undefined, WHILE_LEAVING);
  }

  router.on(
    EScoketEvents.GET_REMEMBERED_MESSGES_COUNT,
    z.object({ userNumbers: accountNumbers }),
    ({ userNumbers }, { udid }) => ({
      message: [...new Set(userNumbers)]
        .filter((account) => holdsAccount(devices.find({ account, udid })))
        .map((account) => ({
          userNumber: account,
          count: store.news
            .waitingFor({ account, udid }, CONTENT)
            .reduce((sum, { amount }) => sum + amount, 0),
        })),
      isErasureOrdered: userNumbers.some((account) => isToErase(store, { account, udid })),
    }),
  );
}

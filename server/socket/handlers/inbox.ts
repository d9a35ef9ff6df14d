import { z } from "zod";
import { EScoketEvents } from "@/wire/enums";
import { listFrom } from "@/wire/json";
import * as field from "../../http/fields";
import { holdsAccount } from "../../store/devices";
import type { Hub } from "../hub";
import { type Router, WHILE_LEAVING } from "../router";
import { CONTENT } from "../rules";

const deletion = z.object({ id: field.textOrNumber(), conversationId: field.text() });

/** One bad entry doesn't cost the others their deletion. */
const deletions = z
  .unknown()
  .transform((list) => listFrom(list).flatMap((entry) => deletion.safeParse(entry).data ?? []));

const accountNumbers = z.union([field.numberList, z.array(field.userNumber).max(100)]);

export function inboxHandlers(router: Router, { store, post }: Hub): void {
  const { inbox, devices } = store;

  router.on(
    EScoketEvents.DELETE_MULTIPLE_MESSAGES,
    deletions,
    (items, caller) => {
      for (const { id, conversationId } of items) inbox.remove(caller, id, conversationId);
    },
    WHILE_LEAVING,
  );

  router.on(
    EScoketEvents.DELETE_USER_PRIVACY,
    z.object({ messageId: field.textOrNumber() }),
    ({ messageId }, caller) => inbox.removeHandedOver(caller, messageId),
  );

  // A repeat replaces by its name, and files are removed by their address: nothing is kept for these.
  for (const event of [
    EScoketEvents.DELIVERY_ACKNOWLEDGEMENT,
    EScoketEvents.UPDATE_SENT_STATUS,
    "removeFileReference",
  ]) {
    router.on(event, z.unknown(), () => undefined, WHILE_LEAVING);
  }

  router.on(
    EScoketEvents.GET_REMEMBERED_MESSGES_COUNT,
    z.object({ userNumbers: accountNumbers }),
    ({ userNumbers }, { udid }) => ({
      message: userNumbers
        .filter((account) => holdsAccount(devices.find(account, udid)))
        .map((account) => ({
          userNumber: account,
          count: post.countWaiting({ account, udid }, CONTENT),
        })),
    }),
  );
}

import { z } from "zod";
import { EScoketEvents } from "@/wire/enums";
import { refuse } from "../../refusal";
import { type Router, WHILE_LEAVING } from "../router";

const NOT_OFFERED = {
  "group calls": [EScoketEvents.REQUEST_TO_ADD_NEW_USER_IN_CALL],
};

/** The app waits for an answer to these, so it gets one. */
export function unavailableHandlers(router: Router): void {
  for (const [feature, events] of Object.entries(NOT_OFFERED)) {
    const decline = () => refuse("not_possible", { message: `This server has no ${feature}.` });
    for (const event of events) router.on(event, z.unknown(), decline, WHILE_LEAVING);
  }
}

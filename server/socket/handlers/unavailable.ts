import { z } from "zod";
import { EScoketEvents } from "@/wire/enums";
import { refuse } from "../../refusal";
import { type Router, WHILE_LEAVING } from "../line/router";

/** The app waits for an answer, so it gets one. */
export function unavailableHandlers(router: Router): void {
  const decline = () => refuse("not_possible", { message: "This server has no group calls." });
  router.on(EScoketEvents.REQUEST_TO_ADD_NEW_USER_IN_CALL, z.unknown(), decline, WHILE_LEAVING);
}

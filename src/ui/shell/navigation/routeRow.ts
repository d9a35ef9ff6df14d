/** What the table of screens says of each screen. */
import type { ParamsOfRoute, RouteName } from "@/core/navigation";
import type { NameWithoutScreen } from "@/core/screens";
import type { ValueOf } from "@/wire/enumeration";
import type { MessageRecord } from "@/wire/records/message";
import type { LazyView } from "../views/lazyView";
import type { WhileConcealing } from "../views/whileConcealing";
import type { ScreenProps } from "./screenProps";

interface RouteRow<Name extends RouteName> {
  concealing: undefined extends ParamsOfRoute<Name>
    ? WhileConcealing
    : Exclude<WhileConcealing, "emptied">;
  view: LazyView<ScreenProps<Name>>;
  fromLeft?: true;
  /** Dark in both themes, and so from its first frame. */
  isDark?: true;
  /** The screen is open while the account's PIN is owed, in place of the lock or ahead of it. */
  isBeforePin?: true;
  /**
   * Somebody proves here that an account is his. Once the app was left for so long that somebody else may hold the
   * phone, the screen begins anew, and what it has opened goes. So only the first screen on the way says so.
   */
  endsWhenLeft?: true;
  /** No way back by the edge swipe. */
  noSwipe?: true;
  /** Asked for twice in a row, the screen carries on with its work. */
  neverRestarted?: true;
}

/** Unlike a modal, a screen that is handed a message doesn't close with its chat. */
type ShowsNoMessage<Name extends RouteName> =
  Extract<ValueOf<NonNullable<ParamsOfRoute<Name>>>, MessageRecord> extends never
    ? unknown
    : "Hand it the message's chat and id, and ask useIsChatClosed";

type KeysOf<Params> = Params extends unknown ? keyof Params : never;

/** A screen that is handed the id of a chat stays open too when that closes, so its row says what it shows then. */
type SaysIfChatCloses<Name extends RouteName> =
  Extract<KeysOf<NonNullable<ParamsOfRoute<Name>>>, "chatId"> extends never
    ? unknown
    : {
        /**
         * - `emptied`: it shows nothing of the chat while that is closed, for which it asks `useIsChatClosed`.
         * - `shown`: it goes on as ever. Only for what shows nothing that was said or sent there.
         */
        onceChatCloses: "emptied" | "shown";
      };

export type RouteTable = {
  [Name in RouteName]?: RouteRow<Name> & ShowsNoMessage<Name> & SaysIfChatCloses<Name>;
};
/** With a row for each name that has a screen. */
export type WholeRouteTable = Required<Omit<RouteTable, NameWithoutScreen>>;

/*
 * Offers to mark a contact as a favourite and to add the person to the contacts. The two offers
 * are independent: a contact saved under the bare number alone can get both rows.
 */
import { openAddByNumber } from "@/contacts/add/ways";
import { translateText } from "@/core/texts";
import { setFavorite } from "@/services/contacts/favorites";
import { attempt } from "@/ui/kit/attempt";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";

import type { ProfileOffers } from "./offers";
import type { ProfileProps } from "./useContact";

/** What the person is to me. */
export function PersonRows({
  person,
  chatId,
  params,
  offers,
}: ProfileProps & { offers: ProfileOffers }) {
  const { isFavorite, userNumber, userAlias, imHisFriend } = person;

  function add(): void {
    // The form opens with the number and alias already filled in, and the opener's callback is
    // handed on unchanged.
    openAddByNumber({
      isIamHisFriend: imHisFriend,
      prefilledNumber: userNumber,
      prefilledName: userAlias,
      callback: params.addFriendCallback,
    });
  }
  // Without this check a person with neither offer would leave an empty block on the page.
  if (!offers.favorite && !offers.adding) return null;
  return (
    <Block>
      {offers.favorite && (
        <SettingListItem
          iconName={isFavorite ? "FavWTF" : "FavWTUF"}
          text={translateText(isFavorite ? "REMOVE_FROM_FAV" : "ADD_TO_FAV")}
          DontShowArrow
          onClick={() => attempt("Changing a favourite", () => setFavorite(chatId, !isFavorite))}
        />
      )}
      {offers.adding && (
        <SettingListItem
          iconName="addContact"
          text={translateText("ADD_TO_CONTACTS")}
          onClick={add}
        />
      )}
    </Block>
  );
}

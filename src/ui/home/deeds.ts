/** What the chat list does once it has been seen or touched. Always by way of `homeDeeds`. */
export { eraseChatForMe } from "@/messaging/control/chats/erasing";
export { openQuickChat, openQuickGroupChat, readTouched } from "@/services/chat/opening";
export { setFavorite } from "@/services/contacts/favorites";
export { createShareUrl } from "@/services/links/sharing";
export { handleMarketingActions } from "@/services/menus/marketingActions";
export { handleThemCallback } from "@/services/session/restart";
export { askToEraseChats } from "./actions/erase";
export { setPinned } from "./actions/marks";
export { toggleMute } from "./actions/mute";
export { acceptRequest, changeBlock, terminate } from "./actions/people";
export { pressAction } from "./layouts/actions";
export { trackBannerEvent } from "./layouts/reports";
export { findHits } from "./list/findHits";
export { openHit } from "./list/openHit";
export { loadPartner, loadRowState } from "./rows/loadRow";
export { startHome } from "./startup/onCreation";
export { onHomeFocus } from "./startup/onFocus";

/** What follows once the home screen has been seen. */
export { recountBadges } from "@/services/device/badge";
export { openWallpaperAhead } from "@/ui/chat/wallpapers/useWallpaperFile";
export { followWaitingLink } from "../openers/inviteLinks";
export { rehearse } from "./rehearsal";

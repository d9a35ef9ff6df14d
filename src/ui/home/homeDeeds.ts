import { lateCode } from "@/ui/shell/views/lateCode";

export type HomeDeeds = typeof import("./deeds");

export const homeDeeds = lateCode("chat list", () => import("./deeds"));

/*
 * Calls `reportUserCrash` in the background as the notice mounts; the empty dependency list keeps
 * later renders from reporting again.
 */
import { useEffect } from "react";
import { apiService } from "@/api";
import { inBackground } from "@/core/debugLog";
import { WarningNotice } from "./WarningNotice";

export function BackedupDbModal() {
  useEffect(() => inBackground("Reporting the repair", apiService.reportUserCrash()), []);
  return <WarningNotice title="DB_RESTORED_HEADING" lines={["DB_RESTORED_INFO", "THANK_YOU"]} />;
}

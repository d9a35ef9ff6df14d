/*
 * Passes fixed text keys for a connection timeout to `WarningNotice`.
 */
import { WarningNotice } from "./WarningNotice";

export function SlowInternetConnectionModal() {
  return <WarningNotice title="CONNECTION_TIMEOUT" lines={["CONNECTION_TIMEOUT_DESCRIPTION"]} />;
}

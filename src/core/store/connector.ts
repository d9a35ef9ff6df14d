import { connect } from "react-redux";
import * as actions from "./actions";
import type { AppStoreState } from "./reducers";

const {
  updateGroupParticipants: setGroupParticipants,
  setLogsSelectedTabs,
  setFilteredLogs,
  setSearchStatus,
  setIsLogsSeen,
  setConnectedAudioDevice,
  ...creators
} = actions;

function valuesOf({ setSpeakerToggle, connectedAudioDevice, ...slices }: AppStoreState) {
  return { ...slices, speakerToggle: setSpeakerToggle };
}

/**
 * Hands a component the whole store as properties, and so redraws it on every change. Where one
 * slice will do, `useAppSelector` is the better choice.
 */
export const connector = connect(valuesOf, {
  ...creators,
  setGroupParticipants,
});

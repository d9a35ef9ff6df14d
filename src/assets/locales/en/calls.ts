/**
 * Tells why a call can't be placed or didn't go through. ALERT34 is for somebody the user has
 * blocked, while ALERT35 gives no reason. The two unsolicited texts, for voice and for video, end
 * in an offer to ask for being added, which SEND_REQUEST words as an action.
 */
export const calls = {
  CANT_PLACE_A_CALL_DURING_VOICE_RECORDING: "Send or discard your voice note before you call.",
  CANT_PLACE_ANOTHRE_CALL: "You’re already in a call.",
  YOU_CAN_NOT_PLACE_A_CALL_TO_YOUR_OWN_NUMBER: "You can’t call your own Quon.",
  ALERT34: "You’ve blocked this person. Unblock them to call.",
  ALERT35: "This person can’t be called.",
  ERROR_CONNECTING_CALL_PLEASE_TRY_AGAIN_LATER:
    "The call didn’t go through. Check your connection and try again.",
  UNSOLICITED_CALLS_TEXT:
    "This person takes voice calls only from their contacts. Ask them to add you?",
  UNSOLICITED_VIDEO_CALLS_TEXT:
    "This person takes video calls only from their contacts. Ask them to add you?",
  SEND_REQUEST: "Send request",
  CALL_MEDIA_UNAVAILABLE:
    "The microphone or camera can’t be used. Check that it is plugged in, and that no other app holds it.",
};

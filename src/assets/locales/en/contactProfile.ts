/** A contact's page, and reporting. */
export const contactProfile = {
  CALL2: "Call",
  PROFILE_NOT_FOUND: "This profile can’t be shown right now.",
  OFFICIAL_YARVO_TEAM_ACCOUNT: "Official account of the Yarvo team",
  OFFICIAL_YARVO_SUPPORT_ACCOUNT: "Official account of Yarvo support",
  SEND_FUTURE_UPDATES: "Send me news and updates",
  CALL_AT: "{0} at {1}",
  MISSED: "Missed",
  INCOMING: "Incoming",
  OUTGOING: "Outgoing",
  PHOTOS_VIDEOS: "Media",
  VOICE_FILTER: "Voice filter",
  DELETE_CONTACT: "Delete contact",

  REPORT_REASON_1: "Spam or unwanted messages",
  REPORT_REASON_2: "Pretending to be someone else",
  REPORT_REASON_3: "Threats or harassment",
  REPORT_REASON_4: "Fraud",
  REPORT_REASON_5: "Something else",
  REPORT_REASON_6: "Harm to children",
  REPORT_REASON_7: "Something illegal",
  REPORT_REASON_8: "Spam or fraud in this group",
  REPORT_REASON_9: "Violence or hatred in this group",
  ENTER_REASON_HERE: "What happened?",
  REPORT_NOW: "Send report",
  REPORT_GROUP_INFORMATION:
    "We get your reason, the group’s name and its founder’s Quon, never your messages. The group isn’t told.",
  REPORT_FURTHER_INFORMATION:
    "We get your reason and the Quon, never your messages. The other side isn’t told.",
} as const;

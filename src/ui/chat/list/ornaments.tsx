import { useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { returnTimeDaySeperator } from "@/services/texts/timeLabels";
import type { FriendProfile } from "@/wire/records/friend";
import { useChat } from "../session/context";
import styles from "./list.module.css";

export function ChatTimeBanner({ time }: { time: string }) {
  // A chat may stay open overnight: "Today" is worked out anew at every change in it.
  const label = useChat(() => returnTimeDaySeperator(time, true));
  return <h2 className={styles.day}>{label}</h2>;
}

export function UserNameForGroupMessage({ userNumber }: { userNumber: string }) {
  const [sender, setSender] = useState<FriendProfile | null>(null);
  useEffect(() => {
    inBackground("Looking up a sender", getFriendFromNativeSettings(userNumber).then(setSender));
  }, [userNumber]);
  const isMutual = sender?.isInMyContacts && sender.imHisFriend;
  return <p className={styles.sender}>{isMutual ? sender.userName : sender?.userAlias}</p>;
}

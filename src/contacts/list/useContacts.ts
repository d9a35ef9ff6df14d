import { useEffect, useState } from "react";
import { useIsConcealing } from "@/core/appLock";
import { inBackground } from "@/core/debugLog";
import { useAppSelector } from "@/core/store";
import { dbService } from "@/db";
import type { FriendProfile } from "@/wire/records/friend";

const NOBODY: readonly FriendProfile[] = [];

/** The address book by name, kept up to date. Behind the decoy or the reverse PIN it is empty. */
export function useContacts() {
  const stored = useAppSelector((state) => state.contactsList);
  const [isRead, setRead] = useState(false);
  useEffect(() => {
    const read = dbService.getAndDispatchContacts().finally(() => setRead(true));
    inBackground("Reading the contacts", read);
  }, []);
  const contacts = useIsConcealing() ? NOBODY : stored;
  return { contacts, isLoading: !isRead && contacts.length === 0 };
}

import { useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { useAppSelector } from "@/core/store";
import { dbService } from "@/db";

/** The address book by name, kept up to date. While concealing it is empty. */
export function useContacts() {
  const contacts = useAppSelector((state) => state.contactsList);
  const [isRead, setRead] = useState(false);
  useEffect(() => {
    const read = dbService.getAndDispatchContacts().finally(() => setRead(true));
    inBackground("Reading the contacts", read);
  }, []);
  return { contacts, isLoading: !isRead && contacts.length === 0 };
}

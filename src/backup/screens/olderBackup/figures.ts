/*
 * Reads an account's totals from the database and hands them to a component, which shows zeros
 * until they arrive.
 */
import { useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { getDBSize } from "@/services/files/sizes";
import { formatFileSize } from "@/services/texts/formats";

/**
 * Both the first state and, through typeof, the shape of the result.
 */
const NOTHING = {
  totalConversations: 0,
  totalMessages: 0,
  totalMedia: 0,
  totalContacts: 0,
  totalMediaSize: "0 MB",
  dbSize: "0 MB",
};

/**
 * Reads one figure after another and resolves with all six, so a single failure leaves the zeros
 * standing. The database size is asked for without an account.
 */
async function readFigures(quon: string): Promise<typeof NOTHING> {
  return {
    totalConversations: await dbService.getTotalConversations(quon),
    totalMedia: await dbService.getMediaCounts(quon),
    totalMediaSize: formatFileSize(await dbService.getTotalMediaSize(quon)),
    totalMessages: await dbService.getTotalMessages(quon),
    totalContacts: await dbService.getFriendsCount(quon),
    dbSize: formatFileSize(await getDBSize()),
  };
}

/** What the account holds on this phone. */
export function useFigures(quon: string): typeof NOTHING {
  const [figures, setFigures] = useState(NOTHING);
  useEffect(() => {
    inBackground("Counting what an account holds", readFigures(quon).then(setFigures));
  }, [quon]);
  return figures;
}

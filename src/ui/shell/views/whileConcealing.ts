/**
 * What a view does while the app is concealing: after the decoy or the reverse PIN, until the real one.
 * - `refused`: it doesn't open, and goes when concealing begins. The choice in doubt.
 * - `emptied`: it goes too, but opens again, without its parameters. A modal keeps them, since only what is
 *   emptied itself can ask for it then. The lists and counts of the UI store are empty; before it reads
 *   the database or the server, it asks `isConcealing()`.
 * - `shown`: as ever. Only for what tells nothing of the account's people, chats and calls.
 */
export type WhileConcealing = "refused" | "emptied" | "shown";

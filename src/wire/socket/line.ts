/** How both ends know that the line lives. Whatever arrives is a sign of it. */

/** Either end may send this event. The other acknowledges it at once, so everything before it has arrived. */
export const LINE_TEST = "LINE_TEST";

/** The server's warning that so many bytes are coming: nothing else gets through until they have arrived. */
export const LARGE_AHEAD = "LARGE_AHEAD";

/** A larger frame ends the connection. */
export const LARGEST_FRAME = 1024 * 1024;

/** Why the server turns a phone away that may try again: its address has as many sockets as it may have. */
export const NETWORK_FULL = "network_full";

export const PING_EVERY_SECONDS = 8;
export const DEAD_AFTER_SECONDS = 13;

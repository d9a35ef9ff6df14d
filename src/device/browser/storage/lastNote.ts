import type { LastNote } from "../../types";

const KEY = "lastNote";

/** In the one store that has room of its own, however full the others are. */
export const lastNote: LastNote = {
  isSet() {
    try {
      return localStorage.getItem(KEY) !== null;
    } catch {
      // The browser keeps nothing here.
      return false;
    }
  },
  set(isSet) {
    try {
      if (isSet) localStorage.setItem(KEY, "");
      else localStorage.removeItem(KEY);
    } catch {
      // The same, or there is no room even here.
    }
  },
};

import type { Pickers } from "../../types";

/** Once the picker has closed, a phone still fetches files that lie in its cloud. */
const MAY_STILL_COME_MS = 30_000;

export const pickers: Pickers = {
  choose({ accept, multiple = false, fromCamera }) {
    const input = document.createElement("input");
    Object.assign(input, { type: "file", accept: accept.join(), multiple, hidden: true });
    if (fromCamera) input.setAttribute("capture", "user");
    // Some phones drop an input that is not in the page while their picker is open.
    document.body.append(input);
    const over = new AbortController();
    return new Promise<File[]>((resolve) => {
      const answer = () => resolve([...(input.files ?? [])]);
      input.onchange = input.oncancel = answer;
      // Not every browser tells of a cancel. Whoever touches the page again has left the picker.
      const giveUp = () => setTimeout(answer, MAY_STILL_COME_MS);
      addEventListener("pointerdown", giveUp, { capture: true, signal: over.signal });
      input.showPicker();
    }).finally(() => {
      over.abort();
      input.remove();
    });
  },
};

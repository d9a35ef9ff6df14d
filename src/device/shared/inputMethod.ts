/** Some browsers end a composition before they report its key, which only this code gives away. */
const COMPOSING_KEY_CODE = 229;

/** The Enter that picks a word and the Escape that drops one are the input method's own. */
export function isForInputMethod(event: Pick<KeyboardEvent, "isComposing" | "keyCode">): boolean {
  return event.isComposing || event.keyCode === COMPOSING_KEY_CODE;
}

/** Characters that are never part of an address. People who write Chinese or Japanese put no blank behind one. */
const OUTSIDE = String.raw`\s<>"“”、。，；：！？（）「」『』【】《》〈〉`;
/** Characters that belong to the sentence where an address ends with them. */
const AT_THE_END = String.raw`.,:;!?'’»…\]؟،؛।`;
/** A bracket is part of an address only together with the one that opened it there. */
const IN_BRACKETS = String.raw`\([^()${OUTSIDE}]*\)`;
const ADDRESS = `(?:${IN_BRACKETS}|[^()${OUTSIDE}])*(?:${IN_BRACKETS}|[^()${OUTSIDE}${AT_THE_END}])`;

/** With accents: "bücher.de" is another shop than "cher.de". */
const LETTER = String.raw`a-z\u00c0-\u024f`;
const ENDINGS = "com|org|net|edu|gov|info|app|dev|io|co|me|uk|eu|de|fr|ru|cn";
const DOMAIN = String.raw`(?<![\w${LETTER}@.-])(?:[${LETTER}\d-]{1,63}\.){1,8}(?:${ENDINGS})(?![\w${LETTER}@-])`;

/** The web addresses in a text, without the sentence around them. */
export const createLinkPattern = () =>
  new RegExp(String.raw`\b(?:https?:\/\/|www\.)${ADDRESS}|${DOMAIN}(?:\/(?:${ADDRESS})?)?`, "gi");

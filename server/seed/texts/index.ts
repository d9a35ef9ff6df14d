/** What the server serves in the reader's language. */
import ar from "./ar";
import bn from "./bn";
import da from "./da";
import de from "./de";
import en, { type ServerTexts } from "./en";
import es from "./es";
import fa from "./fa";
import fr from "./fr";
import hi from "./hi";
import it from "./it";
import ja from "./ja";
import ko from "./ko";
import pl from "./pl";
import pt from "./pt";
import ro from "./ro";
import ru from "./ru";
import sv from "./sv";
import tr from "./tr";
import uk from "./uk";
import vi from "./vi";
import zhs from "./zhs";
import zht from "./zht";

/**
 * Taken from the keys, not the translated values, so "Every day" is a collection name whatever the
 * reader's language.
 */
export type CollectionName = keyof ServerTexts["names"];

/**
 * The shorthand properties turn each import's variable name into its language code, so renaming an
 * import changes the key.
 */
const TEXTS = new Map<string, ServerTexts>(
  Object.entries({
    ar,
    bn,
    da,
    de,
    en,
    es,
    fa,
    fr,
    hi,
    it,
    ja,
    ko,
    pl,
    pt,
    ro,
    ru,
    sv,
    tr,
    uk,
    vi,
    zhs,
    zht,
  }),
);

/**
 * The default covers only undefined. A code without an entry, such as "pt-BR", gets English
 * through the fallback.
 */
export const textsIn = (language = "en"): ServerTexts => TEXTS.get(language) ?? en;

/**
 * The tuple type makes this count hold for every language.
 */
export const QUESTION_COUNT = en.questions.length;

/**
 * Index 0 becomes place 1, which leaves 0 free for unknown texts.
 */
const places = new Map(
  [...TEXTS.values()].flatMap((texts) =>
    texts.questions.map((question, place) => [question, place + 1] as const),
  ),
);

/** Counted from 1; 0 for a question that isn't ours, in whichever language. */
export const placeOfQuestion = (question: string): number => places.get(question) ?? 0;

/** Finds names and paths in the documents that the code has no more, as after a renaming. */

const FENCED = /```[\s\S]*?```/g;
const IN_CODE = /`([^`\s]+)`/g;
/** From the room's own folder, from the top, or as an import writes it. */
const PATH = /^(?:@\/|(?:\.\.\/)+)?(\w[\w.-]*(?:\/[\w.-]+)+)\/?$/;
/** Other words may mean anything. */
const NAME = /\b\w*[a-z][A-Z]\w*/g;

/** `files` holds the code, and `all` the path of every file and folder. */
export function deadNamesIn(
  documents: ReadonlyMap<string, string>,
  files: ReadonlyMap<string, string>,
  all: readonly string[],
): string[] {
  const paths = all.join("\n");
  const code = `${paths}\n${[...files.values()].join("\n")}`;
  const words = new Set(code.match(/\w+/g));
  const inSmallLetters = code.toLowerCase();
  // The glossary explains parts of names, too.
  const isPartOfName = (name: string) => inSmallLetters.includes(name.toLowerCase());

  return [...documents].flatMap(([document, text]) => {
    const spans = [...text.replace(FENCED, "").matchAll(IN_CODE)].map(([, span = ""]) => span);
    const dead = spans.flatMap((span) => {
      const path = PATH.exec(span)?.[1];
      // That of a route or a package stands in the code.
      if (path) return paths.includes(path) || code.includes(path) ? [] : [path];
      return (span.match(NAME) ?? []).filter((name) => !words.has(name) && !isPartOfName(name));
    });
    return [...new Set(dead)].map(
      (name) => `${document} names ${name}, which the code has no more.`,
    );
  });
}

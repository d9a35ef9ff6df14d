/** Who may import whom. Every import counts: of values, of types alone, and `import()`. */
import { posix } from "node:path";

/** Lowest first. A room imports from its own floor and from those below. */
const FLOORS: readonly (readonly string[])[] = [
  ["src/wire"],
  ["src/assets", "src/device"],
  ["src/core"],
  ["src/db", "src/api"],
  ["src/transport"],
  ["src/messaging", "src/groups", "src/calls"],
  ["src/services", "src/backup", "src/devicelink"],
  ["src/ui/kit"],
  ["src/ui/shell"],
  ["src/account"],
  ["src/ui/home"],
  ["src/contacts"],
  ["src/ui/chat"],
  ["src/calls/screens"],
  ["src/groups/screens"],
  ["src/settings"],
  ["src/backup/screens"],
  ["src/devicelink/screens"],
  ["src/app"],
  ["server"],
  ["testing"],
  ["e2e", "bench", "soak", "scripts"],
];

/**
 * The folders inside a room. Each imports only from those before it. The files beside them belong to
 * none: either all folders share them, or they put the folders together.
 */
const FOLDERS: Readonly<Record<string, string>> = {
  "src/wire": "enums < records < socket",
  "src/device": "transfer < shared < database < voices < browser < callService < memory",
  "src/core": `
    async < channels < theme < prefs < helpers < store < state < time < chats < corvel < engines
    < server < media`,
  "src/db": `
    schema < engine < profiles < conversations < settings < messages < callLogs < friends
    < accounts < cleanup < groups < reactions < restore < screenshots < stickers`,
  "src/api": "requests < endpoints",
  "src/transport": "crypto < link < outgoing < incoming < connection",
  "src/messaging": `
    arrivals < files < telling < friends < chats < keys < outbox < send < control < media
    < stickers < receive`,
  "src/groups": "keys < record < send < actions < receive",
  "src/calls": "device < script < quality < uncalled",
  "src/services": `
    device < callLogs < chat < checks < contacts < pickers < links < texts < files < erasing
    < push < security < server < session < lock < menus < retention < wallpapers`,
  "src/backup": `
    state < bucket < journal < keys < snapshot < media < companion < restore < purge < login
    < olderBackup < runs`,
  "src/ui/kit": `
    gestures < icons < marks < avatar < buttons < fields < frame < layers < rows < hosts < gallery`,
  "src/ui/shell": "banner < cropper < overlays < views < modals < navigation < tabs",
  "src/account": `
    agreement < widgets < blocked < dialogs < switch < lock < login < register < ownerHere < changePin
    < credentials < quickLogin < landing < loginId < number < overlays < permissions < profile
    < recovery < sync < twoStep < verifyPin`,
  "src/ui/home": `
    actions < header < layouts < onboarding < rows < list < notices < panels < tours < startup`,
  "src/contacts": "number < add < invite < list < lookup < picker < qr < rename < report < tab",
  "src/ui/chat": `
    message < session < reactions < stickers < text < bubbles < preview < media < details
    < actions < camera < composer < wallpapers < footer < search < header < intro < notices < list
    < overlays < timer < screen < pair < share`,
  "src/calls/screens": "box < sound < call < followUp < log < quality",
  "src/groups/screens": "chat < create < details < link < qr < requests",
  "src/settings": `
    page < diagnostics < help < language < tab < notifications < privacy < profile < protection
    < retention < screenshots < theme`,
  "src/backup/screens": "olderBackup < phrase < restore < settings",
  "src/app": "boot < crash < lifecycle < notices < offline < openers < startup < views < wiring",
  server: "store < security < http < outside < push < relay < seed < views < socket < routes",
  "server/socket": "line < turns < post < messages < groups < connecting < handlers",
};

const ALIASES = { "@/": "src/", "@server/": "server/", "@testing/": "testing/" };
const ENDINGS = ["", ".ts", ".tsx", "/index.ts"];
const IMPORT = /^(?:import|export)\s([^;"=]*?\sfrom\s)?"([^"]+)"|\bimport\(\s*"([^"]+)"/gm;

interface Import {
  file: string;
  /** As it is written. */
  source: string;
  /** What stands between `import` and the source. */
  names: string;
  /** The path in the project, or the package. */
  target: string;
}

const isIn = (path: string, folder: string) => `${path}/`.startsWith(`${folder}/`);
const isTest = (file: string) => /\.test\.tsx?$/.test(file);

/** The innermost: `src/calls/screens` lies in `src/calls`, and far above it. */
const roomOf = (path: string) => FLOORS.flat().findLast((room) => isIn(path, room));
const floorOf = (path: string) => FLOORS.findLastIndex((rooms) => rooms.some((r) => isIn(path, r)));

function climbs({ file, target }: Import): boolean {
  return !isTest(file) && floorOf(target) > floorOf(file);
}

/** Where a file's folder stands in its room: -1 for one without a place, nothing for a file beside the folders. */
function placeOf(path: string): number | undefined {
  const room = roomOf(path) ?? "";
  const [folder = "", ...inside] = path.slice(room.length + 1).split("/");
  if (inside.length === 0) return undefined;
  return FOLDERS[room]?.split("<").findIndex((name) => name.trim() === folder);
}

function climbsInRoom({ file, target }: Import): boolean {
  if (isTest(file) || roomOf(target) !== roomOf(file)) return false;
  const place = placeOf(file);
  // A folder that has no floor yet is named by itself.
  return place !== undefined && place >= 0 && (placeOf(target) ?? 0) > place;
}

function passesBySocketService({ file, target, names }: Import): boolean {
  if (!isIn(file, "src") || isIn(file, "src/transport") || isTest(file)) return false;
  const insides = [
    "socket.io-client",
    "src/transport/connection",
    "src/transport/link",
    "src/transport/outgoing",
  ];
  return insides.some((inside) => isIn(target, inside)) || /\bsocketEventEmiiter\b/.test(names);
}

const RULES: readonly [isBroken: (step: Import) => boolean, advice: string][] = [
  [climbs, "climbs. Ask for a port or use the event bus"],
  [climbsInRoom, "climbs inside its room. Move what both need to the lower folder"],
  [
    ({ file, source, target }) =>
      isIn(file, "src") && source.startsWith(".") && roomOf(target) !== roomOf(file),
    "leaves its room. Write it from @/",
  ],
  [
    ({ file, target }) =>
      isIn(file, "server") && !isTest(file) && isIn(target, "src") && !isIn(target, "src/wire"),
    "isn't the server's. It shares only src/wire with the app",
  ],
  [
    passesBySocketService,
    "is no way to the socket. Use emitSocketEvent, emitAndWait or askServer of socketService",
  ],
  [
    ({ file, target }) =>
      isIn(file, "src") && !isTest(file) && /^src\/services(\/index(\.ts)?)?$/.test(target),
    "brings in every service. In place of commonService, import the file that you need",
  ],
];

function pathOf(file: string, source: string): string {
  if (source.startsWith(".")) return posix.join(posix.dirname(file), source);
  const alias = Object.entries(ALIASES).find(([prefix]) => source.startsWith(prefix));
  return alias ? source.replace(...alias) : source;
}

function importsOf(file: string, files: ReadonlyMap<string, string>): Import[] {
  return [...(files.get(file) ?? "").matchAll(IMPORT)].map(([, names = "", stated, called]) => {
    const source = stated ?? called ?? "";
    const path = pathOf(file, source);
    const target = ENDINGS.map((ending) => path + ending).find((name) => files.has(name)) ?? path;
    return { file, source, names, target };
  });
}

function circlesIn(imports: ReadonlyMap<string, Import[]>): string[] {
  const circles = new Set<string>();
  const done = new Set<string>();
  function visit(file: string, way: string[]): void {
    if (way.includes(file)) circles.add([...way.slice(way.indexOf(file)), file].join(" → "));
    if (way.includes(file) || done.has(file)) return;
    for (const { target } of imports.get(file) ?? []) visit(target, [...way, file]);
    done.add(file);
  }
  for (const file of imports.keys()) visit(file, []);
  return [...circles];
}

const RAW_KEY =
  /\.(?:(?:get|set|remove)Setting(?:Async)?|removeSettings|getMultipleSettings|\w+InternetCredentials\w*|getEncryptedTokenSync)\(/;

/** What is stored by raw key has no owner, so no clean-up would find it. */
function usesRawKeys(file: string, text: string): boolean {
  const mayUse = !isIn(file, "src") || isIn(file, "src/device") || isIn(file, "src/core/prefs");
  return !mayUse && !isTest(file) && RAW_KEY.test(text);
}

/**
 * A refusal may come of a limit, and says nothing of the thing itself then. So whoever catches one looks
 * at its code, or asks `isRefused` or `isNobody`.
 */
function takesAnyRefusal(file: string, text: string): boolean {
  const mayTake = !isIn(file, "src") || isIn(file, "src/api") || isTest(file);
  return !mayTake && /instanceof RefusalError\b(?!.*\.data\b)/.test(text);
}

/** Nobody waits for the timer, the start has its splash, and the PDF viewer fetches its worker's script first. */
const MAY_WAIT = /\/(backgroundTimer|databaseWorker|pdf\/engine)\.ts$/;

/** A worker's script is fetched at first use, and no browser says so if it never comes. */
function waitsForWorker(file: string, text: string): boolean {
  if (!isIn(file, "src") || isTest(file) || MAY_WAIT.test(file)) return false;
  return text.includes("new Worker(") && !/(DEADLINE|SILENCE)_MS|runJob/.test(text);
}

/** Released migrations name the columns of their time. */
function insertsByHand(file: string, text: string): boolean {
  const mayInsert = !isIn(file, "src") || isTest(file) || file.endsWith("/schema/migrations.ts");
  return !mayInsert && /INTO \w+ \((?!\$)/.test(text);
}

/** Of the motion that a script makes, the styles can't see to it that there is little for whoever wants that. */
const glidesUnasked = (file: string, text: string) =>
  isIn(file, "src") &&
  !isTest(file) &&
  file !== "src/ui/kit/motion.ts" &&
  /behavior: "smooth"|smooth: true|prefers-reduced-motion/.test(text);

const floatsOverLock = (file: string, text: string) =>
  isIn(file, "src") && !isTest(file) && /<video\s(?![^>]*disablePictureInPicture)/.test(text);

const TEXT_RULES: readonly [isBroken: (file: string, text: string) => boolean, advice: string][] = [
  [usesRawKeys, "it stores by raw key. Declare the value in src/core/prefs"],
  [takesAnyRefusal, "it takes any refusal for a no. Ask isRefused or isNobody"],
  [
    insertsByHand,
    "nothing asks its INSERT for a new column. Use insertStatement or insertSelecting",
  ],
  [waitsForWorker, "its worker may never come. Give it a SILENCE_MS or DEADLINE_MS"],
  [glidesUnasked, "it decides by itself whether something glides. Ask isMotionWelcome"],
  [floatsOverLock, "its video could float over the lock. Give it disablePictureInPicture"],
];

const moduleOf = (file: string) => file.replace(/\.tsx?$/, "").toLowerCase();

/** Where the disk takes capitals for small letters, as on a Mac, either name leads to the same file. */
function twinsIn(files: readonly string[]): [string, string][] {
  const known = new Map<string, string>();
  return files.flatMap((file): [string, string][] => {
    const twin = known.get(moduleOf(file));
    known.set(moduleOf(file), file);
    return twin ? [[twin, file]] : [];
  });
}

/** One line for each fault in these files, which are given as text by their path in the project. */
export function faultsIn(files: ReadonlyMap<string, string>): string[] {
  const imports = new Map([...files.keys()].map((file) => [file, importsOf(file, files)]));
  const homeless = [...files.keys()].filter((file) => !roomOf(file) || placeOf(file) === -1);
  const broken = [...imports.values()]
    .flat()
    .flatMap((step) =>
      RULES.filter(([isBroken]) => isBroken(step)).map(
        ([, advice]) => `${step.file}: the import of "${step.source}" ${advice}.`,
      ),
    );
  return [
    ...homeless.map((file) => `${file}: its folder has no floor in scripts/floors.ts.`),
    ...broken,
    ...[...files].flatMap(([file, text]) =>
      TEXT_RULES.filter(([isBroken]) => isBroken(file, text)).map(
        ([, advice]) => `${file}: ${advice}.`,
      ),
    ),
    ...twinsIn([...files.keys()]).map(
      ([one, other]) => `${one} and ${other}: their names differ by no more than capitals.`,
    ),
    ...circlesIn(imports).map((circle) => `These imports go round: ${circle}`),
  ];
}

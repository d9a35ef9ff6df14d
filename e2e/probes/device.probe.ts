import {
  AudioBufferSource,
  BufferTarget,
  OggOutputFormat,
  Output,
  Quality,
  WavOutputFormat,
  WebMOutputFormat,
} from "mediabunny";
import { shelfOf } from "@/core/prefs/shelves";
import {
  type DatabaseConnection,
  type Device,
  installDevice,
  type ResizeOptions,
  type SqlStatement,
} from "@/device";
import { missingCapabilities, openBrowserDevice } from "@/device/browser";
import { keepReserve } from "@/device/browser/storage/reserve";
import { DatabaseOpenError, SqlError } from "@/device/errors";
import { storeWithoutTags } from "@/services/files/soundTags";

declare global {
  /** Given to the page by the test that kills it. */
  function reportCommit(round: number): Promise<void>;
}

const NAME = "notes.sqlite";
let device: Device;
let db: DatabaseConnection;

/** "ok", or the reason, code or message of the failure. */
async function outcome(work: () => Promise<unknown>): Promise<string> {
  try {
    await work();
    return "ok";
  } catch (error) {
    if (error instanceof DatabaseOpenError) return error.reason;
    return error instanceof SqlError ? `code ${error.code}` : String(error);
  }
}

export { missingCapabilities };

export const start = () =>
  outcome(async () => {
    device = await openBrowserDevice({ shelfOf });
    await device.settings.whenComplete();
  });

export const open = (key: string, name = NAME) =>
  outcome(async () => {
    db = await device.database.open(name, key);
  });

export const close = () => db.close();
export const copyTo = (name: string) => db.copyTo(name);
export const removeCopy = (name: string) => device.database.remove(name);
export const query = async (sql: string) => (await db.execute({ sql })).rows;
export const attempt = (sql: string) => outcome(() => db.execute({ sql }));

/** Each round adds twenty rows and counts itself, in one commit. Now and then a copy follows. */
export function keepWriting(firstRound: number): void {
  void (async () => {
    for (let round = firstRound; ; round++) {
      const row: SqlStatement = {
        sql: "INSERT INTO notes (round, body) VALUES (?, hex(randomblob(1500)))",
        params: [round],
      };
      await db.transaction([
        ...Array.from({ length: 20 }, () => row),
        { sql: "DELETE FROM notes WHERE round <= ?", params: [round - 10] },
        { sql: "UPDATE progress SET round = ?", params: [round] },
      ]);
      void reportCommit(round);
      if (round % 8 === 0) await db.copyTo("copy.sqlite");
    }
  })();
}

export async function store(name: string, value: string) {
  device.settings.setSetting(name, value);
  device.settings.setSetting("removed", value);
  await device.settings.flush();
  device.settings.removeSetting("removed");
  await device.credentials.setInternetCredentialsForServer(name, value);
}

/** Beside a change for which a full disk has no room. */
export async function erase(name: string): Promise<string> {
  device.settings.setSetting("latest", "news");
  device.settings.removeSettings([name]);
  return device.settings.flush().then(
    () => "ok",
    (error: Error) => error.name,
  );
}

export { keepReserve };
export const assure = (name: string, value?: string) =>
  outcome(() => device.settings.assureSetting(name, value));

/** One after the other, as contacts are, and some of them twice. Gives what is to be there. */
export async function storeMany(count: number): Promise<Record<string, string>> {
  const all = Array.from({ length: count }, (_, index) => [`many_${index}`, `${index}`] as const);
  for (const [name, value] of [...all, ...all.slice(0, 20)]) {
    await device.settings.setSettingAsync(name, `old ${value}`);
    await device.settings.setSettingAsync(name, value);
  }
  return Object.fromEntries(all);
}

export const stored = () => ({
  settings: device.settings.getMultipleSettings([]),
  credentials: device.credentials.getMultipleInternetCredentials(),
  uniqueId: device.info.uniqueId,
});

/** All that a script can get out of IndexedDB, as one text. */
export async function dumpIndexedDb(): Promise<string> {
  const resultOf = <T>(request: IDBRequest<T>) =>
    new Promise<T>((resolve) => request.addEventListener("success", () => resolve(request.result)));
  const everything: unknown[] = [];
  for (const { name = "" } of await indexedDB.databases()) {
    const idb = await resultOf(indexedDB.open(name));
    for (const storeName of idb.objectStoreNames) {
      const store = () => idb.transaction(storeName).objectStore(storeName);
      everything.push(await resultOf(store().getAllKeys()), await resultOf(store().getAll()));
    }
  }
  return JSON.stringify(everything, (_, value) => {
    if (value instanceof CryptoKey) return `key, extractable: ${value.extractable}`;
    return value instanceof Uint8Array ? new TextDecoder().decode(value) : value;
  });
}

export async function handleFiles() {
  const { files } = device;
  await files.write("/cache/in/deep/log.txt", "a");
  await Promise.all(["b", "c"].map((text) => files.append("/cache/in/deep/log.txt", text)));
  await files.copy("/cache/in/deep/log.txt", "/cache/in/twin.txt");
  await files.move("/cache/in", "/documents/kept");
  const deletion = await outcome(() =>
    files.deleteLocalFiles(["/cache/../../databases", "/cache/none", "/documents/kept/twin.txt"]),
  );
  // Of a file, a folder and nothing only the file goes.
  await files.write("/documents/kept/many.txt", "d");
  await files.removeFiles(["many.txt", "deep", "none/x"].map((name) => `/documents/kept/${name}`));
  const log = "/documents/kept/deep/log.txt";
  return {
    deletion,
    size: await files.sizeOfFiles([log, "/documents/kept/deep", "/documents/none/x", log]),
    text: await files.readText("file:///documents/kept/deep/log.txt"),
    left: (await files.list("/documents/kept")).map(({ path, isDirectory }) => [path, isDirectory]),
    cache: await files.list("/cache"),
  };
}

const LARGE = "/documents/large.bin";

/** Every byte holds the round's number, so a mixture of two writes shows. */
export const writeLarge = (round: number, bytes: number) =>
  outcome(() => device.files.write(LARGE, new Uint8Array(bytes).fill(round)));

export const overwriteLarge = () => outcome(() => device.files.overwrite(LARGE));

export function keepWritingLarge(bytes: number): void {
  void (async () => {
    for (let round = 1; ; round++) {
      await writeLarge(round, bytes);
      void reportCommit(round);
    }
  })();
}

export async function readLarge() {
  const bytes = new Uint8Array(await (await device.files.read(LARGE)).arrayBuffer());
  const [round = 0] = bytes;
  return { round, size: bytes.length, isOfOneWrite: bytes.every((byte) => byte === round) };
}

/** The names of all files that take room, whether or not a path of the app leads to them. */
export async function filesOnDisk(): Promise<string[]> {
  async function within(folder: FileSystemDirectoryHandle): Promise<string[]> {
    const names: string[] = [];
    for await (const entry of folder.values()) {
      if (entry.kind === "file") names.push(entry.name);
      else if (entry.name !== "databases") names.push(...(await within(entry)));
    }
    return names;
  }
  return within(await navigator.storage.getDirectory());
}

export function reach(path: string): Promise<string[]> {
  const { files } = device;
  const tries = [
    () => files.list(path),
    () => files.read(path),
    () => files.write(path, "x"),
    () => files.move(path, "/cache/stolen"),
    () => files.copy("/documents", path),
    () => files.remove(path),
  ];
  return Promise.all(tries.map(outcome));
}

export async function resize(width: number, height: number, options: ResizeOptions) {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d");
  await device.files.write("/cache/source.png", await canvas.convertToBlob());
  const { path } = await device.pictures.createResizedImage("/cache/source.png", options);
  const bitmap = await createImageBitmap(await device.files.read(path));
  return [bitmap.width, bitmap.height];
}

/** The photo's new size, and the colours at its top and bottom. */
export async function shrinkPhoto(bytes: number[], options: ResizeOptions) {
  const { file, width, height } = await device.pictures.scale(
    new Blob([new Uint8Array(bytes)]),
    options,
  );
  const context = new OffscreenCanvas(width, height).getContext("2d");
  context?.drawImage(await createImageBitmap(file), 0, 0);
  const colourAt = (y: number) => {
    const [red = 0, , blue = 0] = context?.getImageData(width / 2, y, 1, 1).data ?? [];
    return red > blue ? "red" : "blue";
  };
  return [width, height, colourAt(2), colourAt(height - 3)];
}

/** The facts of the result, and the size of its still frame; or why there is none. */
export async function compress(bytes: number[], maxSize: number) {
  const { files, videos } = device;
  const [from, to] = ["/cache/from.mp4", `/cache/${crypto.randomUUID()}.mp4`];
  await files.write(from, new Uint8Array(bytes));
  const failure = await outcome(() =>
    videos.compressVideo(from, to, { maxSize, bitrate: 200_000 }),
  );
  const still = await videos.getVideoThumbnail((await files.exists(to)) ? to : from);
  const facts = (await files.exists(to)) && (await videos.getVideoMetaData(to));
  return { failure, facts, still };
}

/** Stacks screens that the back key closes one by one; the title tells which are left. */
export function stackScreens(names: string[]): void {
  const open = [...names];
  for (const name of names) {
    const remove = device.backKey.addHandler(() => {
      remove();
      open.splice(open.indexOf(name), 1);
      document.title = `[${open}]`;
      return true;
    });
  }
}

export const authenticate = async () => (await device.biometrics.authenticateBiometric()).status;

const KINDS = { WAV: WavOutputFormat, OGG: OggOutputFormat, WebM: WebMOutputFormat };

/** A second, with the name of whoever has recorded it. */
export async function recordingOf(artist: string, kind: keyof typeof KINDS): Promise<number[]> {
  const target = new BufferTarget();
  const output = new Output({ format: new KINDS[kind](), target });
  const codec = kind === "WAV" ? "pcm-s16" : "opus";
  const source = new AudioBufferSource({ codec, quality: new Quality("low") });
  output.addAudioTrack(source);
  output.setMetadataTags({ artist });
  await output.start();
  const second = new AudioBuffer({ length: 48_000, sampleRate: 48_000 });
  second.copyToChannel(
    Float32Array.from({ length: 48_000 }, (_, at) => Math.sin(at / 20)),
    0,
  );
  await source.add(second);
  await output.finalize();
  return [...new Uint8Array(target.buffer ?? [])];
}

/** What is left of a sound without its tags: its bytes as text, and its seconds. */
export async function storedWithoutTags(bytes: number[]) {
  installDevice(device);
  const path = "/cache/sound.m4a";
  await storeWithoutTags({ file: new Blob([new Uint8Array(bytes)]) }, path);
  const text = new TextDecoder("latin1").decode(
    await (await device.files.read(path)).arrayBuffer(),
  );
  return { text, seconds: await device.sound.getDuration(path) };
}

/** How long it is, in milliseconds, or why it can't be played. */
export async function lengthOfVideo(bytes: number[]) {
  let length = 0;
  const failure = await outcome(async () => {
    length = (await device.videos.getVideoMetaData(new Blob([new Uint8Array(bytes)]))).duration;
  });
  return failure === "ok" ? length : failure;
}

/** A colour of the video's still. The player can't be drawn at first, although it says otherwise. */
export async function stillOfLatePlayer(bytes: number[]): Promise<number[]> {
  await device.files.write("/cache/late.mp4", new Uint8Array(bytes));
  const canvas = OffscreenCanvasRenderingContext2D.prototype;
  const { drawImage } = canvas;
  let early = 3;
  canvas.drawImage = function (...picture: unknown[]) {
    if (early-- <= 0) Reflect.apply(drawImage, this, picture);
  };
  const still = await device.videos.getVideoThumbnail("/cache/late.mp4");
  canvas.drawImage = drawImage;
  const context = new OffscreenCanvas(1, 1).getContext("2d");
  context?.drawImage(await createImageBitmap(await device.files.read(still?.path ?? "")), 0, 0);
  return [...(context?.getImageData(0, 0, 1, 1).data ?? [])];
}

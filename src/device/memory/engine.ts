import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { MemoryVFS } from "@journeyapps/wa-sqlite/src/examples/MemoryVFS.js";
import { SQLITE_FULL } from "@journeyapps/wa-sqlite/src/sqlite-constants.js";
import { createEngineHost } from "../database/host";
import { loadSqlite, withCode } from "../database/module";
import type { PlainFiles } from "../database/passing";
import type { SendToEngine } from "../database/protocol";
import { type Disk, databaseBytesOn, requireRoom } from "./disk";

const WASM = "@journeyapps/wa-sqlite/dist/mc-wa-sqlite.wasm";
const code = readFileSync(createRequire(import.meta.url).resolve(WASM));

/**
 * One for all phones of a test file, each of which has files and connections of its own. An engine of its own would
 * take 18 MB, and the process would collect its garbage at every third phone.
 */
const engine = WebAssembly.compile(code).then((compiled) => loadSqlite(withCode(compiled)));
let phones = 0;

function plainFilesOn(disk: Disk): PlainFiles {
  const contentOf = (path: string) => disk.files.get(path)?.content ?? new Blob();
  return {
    read: async (path, at, length) =>
      new Uint8Array(
        await contentOf(path)
          .slice(at, at + length)
          .arrayBuffer(),
      ),
    async write(path, at, bytes) {
      requireRoom(disk);
      const content = new Blob([contentOf(path).slice(0, at), bytes]);
      disk.files.set(path, { content, modified: Date.now() });
    },
  };
}

/** The browser's engine on files in memory. */
export async function startMemoryEngine(disk: Disk): Promise<SendToEngine> {
  const sqlite = await engine;
  const vfs = await MemoryVFS.create(`memory${++phones}`, sqlite);
  vfs.mapNameToFile = disk.databaseFiles;
  const write = vfs.jWrite.bind(vfs);
  const hasRoomFor = (file: number, bytes: Uint8Array, offset: number) => {
    const grows = offset + bytes.byteLength > (vfs.mapIdToFile.get(file)?.size ?? 0);
    const isRefused = disk.isFull && !disk.sparesDatabase;
    return !isRefused && (!grows || databaseBytesOn(disk) < disk.databaseRoom);
  };
  vfs.jWrite = (...args) => (hasRoomFor(...args) ? write(...args) : SQLITE_FULL);
  return createEngineHost({ sqlite, vfs, files: plainFilesOn(disk) });
}

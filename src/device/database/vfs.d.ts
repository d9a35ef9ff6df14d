/// <reference types="@journeyapps/wa-sqlite" />
// The package ships these file systems without usable types.

declare module "@journeyapps/wa-sqlite/src/examples/AccessHandlePoolVFS.js" {
  // An import at the top level would turn these declarations into augmentations of a typed module,
  // so the type is fetched inside the block.
  type Vfs = import("./module").Vfs;

  // Merges with the class below, which thus has the methods of `Vfs` without listing them.
  export interface AccessHandlePoolVFS extends Vfs {}
  export class AccessHandlePoolVFS {
    /** What calls its methods. */
    _module: unknown;
    constructor(folder: string, module: unknown);
    isReady(): Promise<boolean>;
    close(): Promise<void>;
    getSize(): number;
    getCapacity(): number;
    addCapacity(files: number): Promise<number>;
    removeCapacity(count: number): Promise<number>;
    jWrite(file: number, bytes: Uint8Array, offset: number): number;
    jTruncate(file: number, size: number): number;
    jSync(file: number, flags: number): number;
  }
}

declare module "@journeyapps/wa-sqlite/src/examples/MemoryVFS.js" {
  type Vfs = import("./module").Vfs;

  export namespace MemoryVFS {
    // The memory engine puts the disk's map in place of `mapNameToFile`, and looks up a file's
    // present size in `mapIdToFile`.
    type Files = Pick<MemoryVFS, "mapNameToFile" | "mapIdToFile">;
    function create(name: string, module: unknown): Promise<Vfs & Files>;
  }
}

import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { release } from "./scripts/build/release.ts";

export default defineConfig(({ mode }) => ({
  // Compressing takes longer than the rest of a build, and the browser tests make many.
  plugins: [react(), release({ compress: mode !== "uncompressed" })],
  resolve: { tsconfigPaths: true },
  worker: { format: "es" },
  optimizeDeps: { exclude: ["@journeyapps/wa-sqlite"] },
  build: {
    modulePreload: {
      // Every browser that has the storage we need preloads modules by itself.
      polyfill: false,
      // Left to itself, Vite names no file that comes alone. `fetchAhead` needs them all.
      resolveDependencies: (file, needed, { hostType }) =>
        hostType === "js" && needed.length === 0 ? [file] : needed,
    },
    reportCompressedSize: false,
    // The video and PDF libraries are just over the default, and load only at first use.
    chunkSizeWarningLimit: 600,
    rolldownOptions: { checks: { bundlerTimings: false } },
  },
}));

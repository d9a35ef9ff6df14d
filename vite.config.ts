import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { offlineRelease } from "./scripts/build/offline.ts";

export default defineConfig({
  plugins: [react(), offlineRelease()],
  resolve: { tsconfigPaths: true },
  worker: { format: "es" },
  optimizeDeps: { exclude: ["@journeyapps/wa-sqlite"] },
  // Every browser that has the storage we need preloads modules by itself.
  build: { modulePreload: { polyfill: false } },
});

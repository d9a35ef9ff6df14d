import { type RunningServer, startServer } from "./server";
import { readSettings, type Settings, StartError, unknownSettings } from "./settings";

/** Ctrl+C reaches this process from the terminal, and under some shells from npm as well. */
const ECHO_MS = 1000;

/** Ends what is under way in good order. Whoever can't wait for that asks a second time. */
function stopOnSignals(server: RunningServer): void {
  let first: { signal: string; at: number } | undefined;
  async function stop(signal: string): Promise<void> {
    if (first?.signal === signal && Date.now() - first.at < ECHO_MS) return;
    if (first) process.exit(1);
    first = { signal, at: Date.now() };
    await server.stop();
    process.exit();
  }
  for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, stop);
}

function announce({ port }: RunningServer, { publicUrl, tls, dataFolder }: Settings): void {
  const scheme = tls ? "https" : "http";
  const where = publicUrl
    ? `Yarvo is running as ${publicUrl}, on port ${port}.`
    : `Yarvo is running. Open these in two windows, side by side:

  ${scheme}://phone-a.localhost:${port}
  ${scheme}://phone-b.localhost:${port}`;
  console.log(`
${where}

Its data is in ${dataFolder}. Ctrl+C stops it.`);
}

try {
  const settings = readSettings(process.env);
  for (const name of unknownSettings(process.env)) console.warn(`There is no setting ${name}.`);
  // One account's failure would end the server for everybody.
  process.on("unhandledRejection", (error) => settings.reportFault("What nobody waits for", error));
  const server = await startServer(settings);
  stopOnSignals(server);
  announce(server, settings);
} catch (error) {
  if (!(error instanceof StartError)) throw error;
  console.error(error.message);
  process.exitCode = 1;
}

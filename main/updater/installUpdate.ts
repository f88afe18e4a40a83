import { execFile, spawn } from "node:child_process";
import { chmod, readdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { promisify } from "node:util";

/**
 * Replaces the program. A running one can't be replaced, so the script waits for its end. The old version is moved
 * aside first, and back if the new one can't take its place, so that one of the two always starts. Paths come as
 * arguments, since a shell would read them as code inside the text.
 */
export const SWAP_SCRIPT = `#!/bin/bash
pid=$1 new=$2 old=$3 opener=$4
while kill -0 "$pid" 2>/dev/null; do sleep 0.5; done
incoming="$old.new" aside="$old.old"
rm -rf "$incoming" "$aside"
# The download may lie on another disk, where moving takes long and can break off.
if cp -R -p "$new" "$incoming" && mv "$old" "$aside"; then
  mv "$incoming" "$old" || mv "$aside" "$old"
fi
rm -rf "$incoming" "$aside" "\${0%/*}"
if [ -n "$opener" ]; then "$opener" "$old"; else "$old" & fi
`;

/** Prepares the swap, which happens once this process has ended. When it fails, nothing has changed. */
export function installUpdate(file: string): Promise<void> {
  if (process.platform === "darwin") return installDarwin(file);
  if (process.platform === "linux") return installLinux(file);
  if (process.platform === "win32") return startDetached(file, []);
  throw new Error(`updater: install not supported on ${process.platform}`);
}

async function installDarwin(file: string): Promise<void> {
  const folder = dirname(file);
  // The system's own tool keeps the bundle's links, attributes and signature.
  await promisify(execFile)("/usr/bin/ditto", ["-xk", file, folder]);
  const bundle = (await readdir(folder)).find((name) => name.endsWith(".app"));
  if (!bundle) throw new Error("updater: no .app found in downloaded archive");
  await startSwap(join(folder, bundle), join(dirname(process.execPath), "..", ".."), "/usr/bin/open");
}

async function installLinux(file: string): Promise<void> {
  const running = process.env.APPIMAGE;
  if (!running) throw new Error("updater: $APPIMAGE not set — not running as an AppImage");
  await chmod(file, 0o755);
  await startSwap(file, running);
}

async function startSwap(replacement: string, running: string, opener = ""): Promise<void> {
  const script = join(dirname(replacement), "corvane-swap.sh");
  await writeFile(script, SWAP_SCRIPT, { mode: 0o755 });
  await startDetached("bash", [script, `${process.pid}`, replacement, running, opener]);
}

function startDetached(command: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { detached: true, stdio: "ignore" });
    child.once("error", reject);
    child.once("spawn", () => {
      child.unref();
      resolve();
    });
  });
}

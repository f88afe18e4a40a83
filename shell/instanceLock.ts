import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, watch, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";

export interface Launch {
  argv: string[];
  workingDirectory: string;
}

const SQLITE_BUSY = 5;
const LOOK_EVERY_MS = 500;

/**
 * The open lock files. They are kept here because the garbage collector would otherwise close them and release the
 * locks.
 */
const held: DatabaseSync[] = [];

/**
 * Makes this process the only one on its data folder. The lock is one of the operating system's on an SQLite file, so
 * it ends with the process, however that ends. A process that comes second leaves its arguments for the first and gets
 * `false`.
 */
export function takeInstanceLock(folder: string, launch: Launch, onLaunch: (launch: Launch) => void): boolean {
  const launches = join(folder, "launches");
  mkdirSync(launches, { recursive: true });
  const database = new DatabaseSync(join(folder, "instance.lock"));
  try {
    database.exec("BEGIN EXCLUSIVE");
  } catch (error) {
    database.close();
    if ((error as { errcode?: number }).errcode !== SQLITE_BUSY) throw error;
    const path = join(launches, `${process.pid}-${Date.now()}`);
    writeFileSync(path, JSON.stringify(launch));
    renameSync(path, `${path}.json`);
    return false;
  }
  held.push(database);
  takeLaunches(launches);
  onChange(launches, () => {
    for (const later of takeLaunches(launches)) onLaunch(later);
  });
  return true;
}

function onChange(folder: string, listener: () => void): void {
  const look = () => void setInterval(listener, LOOK_EVERY_MS).unref();
  try {
    watch(folder, { persistent: false }, listener).once("error", look);
  } catch {
    // The system allows only a number of watches, and other programs may have used them up.
    look();
  }
}

function takeLaunches(folder: string): Launch[] {
  return readdirSync(folder)
    .filter((name) => name.endsWith(".json"))
    .flatMap((name) => {
      const path = join(folder, name);
      try {
        return [JSON.parse(readFileSync(path, "utf8")) as Launch];
      } catch {
        // The file was cut off when the computer went down. It must not keep the program from starting.
        return [];
      } finally {
        rmSync(path, { force: true });
      }
    });
}

/** Whether a version is strictly higher: "0.3.88" is newer than "0.3.88-dev.9", which is newer than "0.3.87". */
export function semverGt(candidate: string, current: string): boolean {
  const [a, b] = [parseSemver(candidate), parseSemver(current)];
  // The first number that differs decides, by value: 0.10.0 is higher than 0.9.9.
  for (const at of [0, 1, 2]) {
    const difference = (a.core[at] ?? 0) - (b.core[at] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return comparePre(a.preRelease, b.preRelease) > 0;
}

function parseSemver(version: string): { core: number[]; preRelease: string[] } {
  // What follows a plus sign has no rank, so "0.3.87+build.5" equals "0.3.87".
  const [plain = ""] = version.replace(/^v/, "").split("+");
  // Only the first dash splits: "1.0.0-rc-1" has the single pre-release part "rc-1".
  const dash = plain.indexOf("-");
  const core = dash < 0 ? plain : plain.slice(0, dash);
  return {
    core: core.split(".").map((part) => Number(part) || 0),
    preRelease: dash < 0 ? [] : plain.slice(dash + 1).split("."),
  };
}

/** Compares pre-release parts. A version without one is higher. */
function comparePre(a: readonly string[], b: readonly string[]): number {
  // No parts against two gives 2 - 0, so the plain version wins; two plain ones give 0.
  if (a.length === 0 || b.length === 0) return b.length - a.length;
  for (let at = 0; at < Math.min(a.length, b.length); at += 1) {
    const difference = comparePreId(a[at] ?? "", b[at] ?? "");
    if (difference !== 0) return difference;
  }
  // All shared parts are equal here, so the longer list is higher: "alpha.1" over "alpha".
  return a.length - b.length;
}

/**
 * Numbers go by value, so that 10 is above 9, and rank below words.
 */
function comparePreId(a: string, b: string): number {
  const areNumbers = [a, b].map((identifier) => /^\d+$/.test(identifier));
  if (areNumbers[0] && areNumbers[1]) return Number(a) - Number(b);
  if (areNumbers[0] !== areNumbers[1]) return areNumbers[0] ? -1 : 1;
  return a < b ? -1 : Number(a > b);
}

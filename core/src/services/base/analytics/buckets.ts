/** The rough size of a count: exact numbers never leave this computer. */
export function countBucket(count: number): string {
  if (count <= 0) return "0";
  if (count === 1) return "1";
  if (count <= 5) return "2-5";
  return count <= 20 ? "6-20" : "21+";
}

/** Why a backend call failed, from its status; 0 stands for no answer. */
export function ioFailReason(status: number): "network" | "server" | "rejected" {
  if (status === 0) return "network";
  return status >= 500 ? "server" : "rejected";
}

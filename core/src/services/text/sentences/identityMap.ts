let numbers = new Uint32Array(0);
const maps: Uint32Array[] = [];

/**
 * The map 0, 1, 2 … of the given length, which is what most sentences have. Maps of one length are one object:
 * with an array for each sentence, a long book would take several times the memory of its text.
 */
export function identityMap(length: number): Uint32Array {
  const known = maps[length];
  if (known) return known;
  if (numbers.length < length) numbers = Uint32Array.from({ length: Math.max(1024, length * 2) }, (_, index) => index);
  const map = numbers.subarray(0, length);
  maps[length] = map;
  return map;
}

export function isIdentityMap(map: ArrayLike<number>): boolean {
  if (map === maps[map.length]) return true;
  for (let index = 0; index < map.length; index += 1) if (map[index] !== index) return false;
  return true;
}

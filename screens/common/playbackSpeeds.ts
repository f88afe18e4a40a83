export const PLAYBACK_SPEEDS = [0.75, 1, 1.25, 1.5, 2];

/** The index of the speed that is nearest. Of two that are as near, it is the slower one. */
export function nearestSpeedIndex(speed: number): number {
  const distances = PLAYBACK_SPEEDS.map((step) => Math.abs(step - speed));
  return distances.indexOf(Math.min(...distances));
}

export function speedLabel(speed: number): string {
  return `${speed.toFixed(1)}×`;
}

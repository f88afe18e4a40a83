export function contextOf(canvas: OffscreenCanvas): OffscreenCanvasRenderingContext2D {
  const context = canvas.getContext("2d");
  if (!context) throw new Error("2d canvas unavailable in worker");
  context.imageSmoothingQuality = "high";
  return context;
}

type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];
type Area = readonly [x: number, y: number, width: number, height: number];

/** A canvas of greys that does as much as scanned pages need, so that a test can look at what was drawn. */
export class PixelCanvas {
  readonly width: number;
  readonly height: number;
  readonly greys: Uint8ClampedArray;
  #context: ReturnType<typeof contextOn> | undefined;

  constructor(width: number, height: number) {
    this.width = width;
    this.height = height;
    this.greys = new Uint8ClampedArray(width * height);
  }

  getContext(_kind?: string) {
    this.#context ??= contextOn(this);
    return this.#context;
  }

  transferToImageBitmap(): this {
    return this;
  }

  close(): void {}
}

function contextOn({ width, height, greys }: PixelCanvas) {
  let state: { matrix: Matrix; clip: Area } = { matrix: [1, 0, 0, 1, 0, 0], clip: [0, 0, width, height] };
  const saved: (typeof state)[] = [];
  let path = state.clip;
  const paint = ([x, y, w, h]: Area, greyAt: (x: number, y: number) => number | undefined) => {
    for (let row = Math.max(0, Math.round(y)); row < Math.min(height, Math.round(y + h)); row += 1) {
      for (let column = Math.max(0, Math.round(x)); column < Math.min(width, Math.round(x + w)); column += 1) {
        greys[row * width + column] = greyAt(column + 0.5, row + 0.5) ?? greys[row * width + column]!;
      }
    }
  };
  const context = {
    fillStyle: "rgb(0 0 0)",
    save: () => void saved.push(state),
    restore() {
      state = saved.pop() ?? state;
    },
    setTransform(...matrix: Matrix) {
      state = { ...state, matrix };
    },
    transform(a: number, b: number, c: number, d: number, e: number, f: number) {
      const [A, B, C, D, E, F] = state.matrix;
      context.setTransform(
        A * a + C * b,
        B * a + D * b,
        A * c + C * d,
        B * c + D * d,
        A * e + C * f + E,
        B * e + D * f + F,
      );
    },
    translate: (x: number, y: number) => context.transform(1, 0, 0, 1, x, y),
    rotate: (angle: number) =>
      context.transform(Math.cos(angle), Math.sin(angle), -Math.sin(angle), Math.cos(angle), 0, 0),
    beginPath() {},
    rect(...area: Area) {
      path = area;
    },
    clip() {
      state = { ...state, clip: path };
    },
    fillRect(...area: Area) {
      const grey = context.fillStyle === "white" ? 255 : Number(/\d+/.exec(context.fillStyle));
      paint(area, () => grey);
    },
    drawImage(image: PixelCanvas, x: number, y: number, w = image.width, h = image.height) {
      const [a, b, c, d, e, f] = state.matrix;
      const size = a * d - b * c;
      paint(state.clip, (column, row) => {
        const across = (d * (column - e) - c * (row - f)) / size - x;
        const down = (a * (row - f) - b * (column - e)) / size - y;
        if (across < 0 || across >= w || down < 0 || down >= h) return undefined;
        return image.greys[
          Math.floor((down / h) * image.height) * image.width + Math.floor((across / w) * image.width)
        ];
      });
    },
    getImageData(left: number, top: number, w: number, h: number) {
      const greyOf = (at: number) => greys[(top + Math.floor(at / w)) * width + left + (at % w)]!;
      const data = Uint8ClampedArray.from({ length: 4 * w * h }, (_, at) => (at % 4 === 3 ? 255 : greyOf(at >> 2)));
      return { data, width: w, height: h };
    },
  };
  return context;
}

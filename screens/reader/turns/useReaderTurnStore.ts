import { create } from "zustand";

export type TurnDirection = "next" | "prev";

interface ReaderTurnState {
  /** The last turn. Each second one in the same direction has a name of its own, which starts the animation anew. */
  turn: "" | TurnDirection | `${TurnDirection}-b`;
  turned(direction: TurnDirection): void;
  reset(): void;
}

export const useReaderTurnStore = create<ReaderTurnState>((set) => ({
  turn: "",
  turned: (direction) => set(({ turn }) => ({ turn: turn === direction ? `${direction}-b` : direction })),
  reset: () => set({ turn: "" }),
}));

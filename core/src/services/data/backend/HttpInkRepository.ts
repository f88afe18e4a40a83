import { InkApi } from "./InkApi.ts";

const { listByBook, put, deleteById, recallBooks } = InkApi;

/** The backend's side of the ink marks. */
export const HttpInkRepository = { listByBook, put, deleteById, recallBooks };

import { createContext } from "react";

/** The id that the title inside a dialog takes, so that the dialog is announced by it. */
export const DialogTitleContext = createContext<string | undefined>(undefined);

import { createContext } from "react";

/** What a colour, such as "#c0392b", is called in the language of the interface. Unnamed, it is called by its digits. */
export const ColorNameContext = createContext((color: string) => color);

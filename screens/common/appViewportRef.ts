import { createRef } from "react";

/** The viewport's element, for dialogs that render inside the window's frame. Empty until the root has rendered. */
export const appViewportRef = createRef<HTMLDivElement>();

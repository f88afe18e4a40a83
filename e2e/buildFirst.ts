import { buildProgram } from "../scripts/lib/build.mjs";

/** The tests run the built program: builds what has changed since the last time. */
export default buildProgram;

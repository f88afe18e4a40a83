import { answer } from "./answer.js";

// The smallest module there is: its four magic bytes and the version.
const { module } = await WebAssembly.instantiateStreaming(fetch("/empty.wasm"));
const address = await (await fetch("/address")).text();
postMessage({ answer, address, wasm: module instanceof WebAssembly.Module });

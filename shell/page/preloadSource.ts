/*
 * Joins the source text of three functions, two values as JSON and the preload code into one
 * script for the browser to evaluate.
 */
import { createCodec } from "./createCodec.ts";
import { createPageModules, type PageSettings } from "./createPageModules.ts";
import { hideLinkAddresses } from "./hideLinkAddresses.ts";

/** The script that runs before each document of a window, with the preload script inside. */
export function preloadSource(settings: PageSettings, origin: string, preload: string): string {
  // The functions go in as their own source text, so nothing they use from outside their bodies
  // exists there.
  return `(() => {
  if (window !== window.top || location.origin !== ${JSON.stringify(origin)}) return;
  const shell = (${createPageModules})(${JSON.stringify(settings)}, (${createCodec})());
  (${hideLinkAddresses})();
  const module = { exports: {} };
  try {
    (function (require, module, exports) {
${preload}
    }).call(undefined, shell.require, module, module.exports);
  } catch (error) {
    shell.fail(error);
  }
})();
//# sourceURL=${encodeURI(settings.preloadPath)}`;
}

import { useT } from "#core/base/locale/translate.ts";
import type { MainKey } from "#locales/catalogs.ts";
import { useHasPendingVerification } from "./usePendingVerificationStore.ts";

/** The line under the brand: the given one, unless a code is awaited. */
export function useAuthBlurb(key: MainKey): string {
  const t = useT();
  return t(useHasPendingVerification() ? "verify.blurb" : key);
}

import { clearTranslationConfig } from "../llm/translationConfig.ts";
import { getAuthRepository } from "../registry/repositories.ts";
import { leave } from "./useAuthStore.ts";

/** Fails, with nothing changed, when the backend refuses. */
export async function deleteUserAccount(): Promise<void> {
  await getAuthRepository().deleteAccount();
  await clearTranslationConfig();
  leave("deleteUserAccount");
}

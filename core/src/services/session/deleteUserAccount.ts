import { getAuthRepository } from "#core/data/repositories.ts";
import { clearTranslationConfig } from "#core/study/llm/translationConfig.ts";
import { leave } from "./useAuthStore.ts";

/** Fails, with nothing changed, when the backend refuses. */
export async function deleteUserAccount(): Promise<void> {
  await getAuthRepository().deleteAccount();
  await clearTranslationConfig();
  leave("deleteUserAccount");
}

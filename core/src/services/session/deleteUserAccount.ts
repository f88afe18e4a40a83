import { getAuthRepository } from "#core/data/repositories.ts";
import { erasePersonalState } from "./onPersonLeaves.ts";
import { leave } from "./useAuthStore.ts";

/** Fails, with nothing changed, when the backend refuses. */
export async function deleteUserAccount(): Promise<void> {
  await getAuthRepository().deleteAccount();
  await erasePersonalState();
  leave("deleteUserAccount");
}

import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { platform } from "#core/base/registry/platform.ts";
import { queueTour } from "#core/home/tour/tourState.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";

/** Every sign-in ends here. The shelf opens as soon as the new user is known. */
export function redirectHome(prepare?: () => void): null {
  clientLogger.info('[authForm] redirectHome → navigate("/")', {});
  // Forgets the person before: what the new one finds comes after it.
  void useAuthStore.getState().sessionChanged();
  prepare?.();
  platform.navigate("/");
  return null;
}

/** Ends the first sign-in of an account that has just been made. */
export function finishNewAccount(): null {
  return redirectHome(queueTour);
}

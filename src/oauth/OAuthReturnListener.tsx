import { exchangeOAuthReturn } from "#screens/auth/exchangeOAuthReturn.ts";
import { useOAuthReturn } from "./useOAuthReturn.ts";

export function OAuthReturnListener() {
  useOAuthReturn(exchangeOAuthReturn);
  return null;
}

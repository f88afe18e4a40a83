import { useEffect } from "react";
import { type Translate, useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { platform } from "#core/base/registry/platform.ts";
import { oauthBridge } from "#core/session/oauth/oauthBridge.ts";
import { setOAuthNotice } from "#core/session/oauth/oauthNotice.ts";
import { parseOAuthReturnLink } from "./parseOAuthReturnLink.ts";

/** Trades a return link's fields for a session. Answers why it failed, or nothing once the reader is signed in. */
export type ExchangeOAuthReturn = (userId: string, secret: string, t: Translate) => Promise<string | null>;

/** Listens for sign-ins that come back from the system browser. Mounted once, above every screen. */
export function useOAuthReturn(exchange: ExchangeOAuthReturn): void {
  const t = useT();
  useEffect(() => {
    const bridge = oauthBridge();
    if (!bridge) return;
    const take = (link: string) => void handleReturn(link, exchange, t);
    const unsubscribe = bridge.onReturn(take);
    // A link that came before there was a window. Asking for it takes it, so it is handled even after an unmount.
    void bridge.pending().then((link) => {
      if (link) take(link);
    });
    return unsubscribe;
  }, [exchange, t]);
}

async function handleReturn(link: string, exchange: ExchangeOAuthReturn, t: Translate): Promise<void> {
  const fields = parseOAuthReturnLink(link);
  clientLogger.info("[oauth] return link", { hasToken: fields !== undefined });
  const message = fields ? await exchange(fields.userId, fields.secret, t) : t("login.providerFailed");
  if (!message) return;
  setOAuthNotice(message);
  platform.navigate("/login");
}

export interface OAuthReturn {
  userId: string;
  secret: string;
}

/** What a return link brings for the exchange; nothing when a part of it is missing. */
export function parseOAuthReturnLink(link: string): OAuthReturn | undefined {
  const fields = URL.parse(link)?.searchParams;
  const userId = fields?.get("userId");
  const secret = fields?.get("secret");
  return userId && secret ? { userId, secret } : undefined;
}

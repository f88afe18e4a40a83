/** A message that a backend with a mail server would send: a code to type in, or a link to open. */
export interface Mail {
  to: string;
  code?: string;
  link?: string;
}

export type SendMail = (mail: Mail) => void;

export function mailAsLine({ to, code, link }: Mail): string {
  return code ? `Code for ${to}: ${code}` : `Link for ${to} to set a new password: ${link}`;
}

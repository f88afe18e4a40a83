import { AuthFieldBox, type AuthFieldProps, AuthInput } from "./AuthField.tsx";

export interface AuthTextFieldProps extends AuthFieldProps {
  type?: string;
  minLength?: number;
  maxLength?: number;
  /** "code" for the digits of a verification code. */
  variant?: string;
}

export function AuthTextField({ label, type = "text", ...input }: AuthTextFieldProps) {
  return (
    <AuthFieldBox kind="text" id={input.id} testId={input.testId} label={label}>
      <AuthInput type={type} {...input} />
    </AuthFieldBox>
  );
}

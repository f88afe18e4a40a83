import { useSearchParams } from "react-router";
import { AuthCard } from "./AuthCard.tsx";
import { AuthLayout } from "./AuthLayout.tsx";

/** Asks for a new password. Opened by the link of a recovery mail. */
export function ResetPasswordScreen() {
  const [link] = useSearchParams();
  return (
    <AuthLayout>
      <AuthCard mode="reset" userId={link.get("userId") ?? ""} secret={link.get("secret") ?? ""} />
    </AuthLayout>
  );
}

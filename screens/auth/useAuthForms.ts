import { useEffect, useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { beginGuestSession } from "./beginGuestSession.ts";
import { resendVerifyCode, startOverVerification, submitVerifyCode } from "./emailVerification.ts";
import { submitPasswordReset, submitRecoveryRequest } from "./passwordRecovery.ts";
import { submitLogin } from "./submitLogin.ts";
import { submitRegister } from "./submitRegister.ts";
import { useFormRequest } from "./useFormRequest.ts";
import { usePendingVerificationStore } from "./usePendingVerificationStore.ts";

export function useLoginForm() {
  const t = useT();
  const { send, error, loading } = useFormRequest();
  const [identity, setIdentity] = useState("");
  const [password, setPassword] = useState("");
  const submit = () => send(() => submitLogin(identity, password, t));
  return { identity, setIdentity, password, setPassword, error, loading, submit };
}

export function useRegisterForm() {
  const t = useT();
  const { send, error, loading } = useFormRequest();
  const [username, setUsername] = useState("");
  const [email, setEmail] = useState("");
  const passwords = usePasswordPair();
  const submit = () =>
    send(async () => passwords.mismatch() ?? (await submitRegister(username, email, passwords.password, t)));
  return { username, setUsername, email, setEmail, ...passwords, error, loading, submit };
}

export function useVerifyEmailForm() {
  const t = useT();
  const { send, error, loading, setError } = useFormRequest();
  const { pending, resent, clear } = usePendingVerificationStore();
  const [code, setCode] = useState("");

  // An unanswered wait outlives the form, a confirmed one is over with it.
  useEffect(
    () => () => {
      if (usePendingVerificationStore.getState().verified) clear();
    },
    [clear],
  );

  return {
    email: pending?.email ?? "",
    resent,
    code,
    setCode,
    error,
    loading,
    submit: () => send(() => submitVerifyCode(code, t)),
    resend: async () => setError(await resendVerifyCode(t)),
    startOver: startOverVerification,
  };
}

export function useForgotPasswordForm(resetRedirectUrl: () => string, onSuccess: () => void) {
  const t = useT();
  const { send, error, loading } = useFormRequest();
  const [email, setEmail] = useState("");
  const submit = () => send(() => submitRecoveryRequest(email, resetRedirectUrl(), t), onSuccess);
  return { email, setEmail, error, loading, submit };
}

export function useResetPasswordForm(userId: string, secret: string, onSuccess: () => void) {
  const t = useT();
  const { send, error, loading } = useFormRequest();
  const passwords = usePasswordPair();
  const submit = () =>
    send(
      async () => passwords.mismatch() ?? (await submitPasswordReset(userId, secret, passwords.password, t)),
      onSuccess,
    );
  return { ...passwords, error, loading, submit };
}

export function useGuestStart() {
  const t = useT();
  const { send, error, loading } = useFormRequest();
  return { error, loading, start: () => send(() => beginGuestSession(t)) };
}

function usePasswordPair() {
  const t = useT();
  const [password, setPassword] = useState("");
  const [confirmPassword, setConfirmPassword] = useState("");
  const mismatch = () => (password === confirmPassword ? null : t("register.passwordMismatch"));
  return { password, setPassword, confirmPassword, setConfirmPassword, mismatch };
}

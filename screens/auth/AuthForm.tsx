import type { ReactNode } from "react";

interface AuthFormProps {
  testId: string;
  onSubmit: () => Promise<void>;
  children: ReactNode;
}

/** The browser's own checks of the fields run first; a form that is sending ignores further submits. */
export function AuthForm({ testId, onSubmit, children }: AuthFormProps) {
  return (
    <form
      data-testid={testId}
      className="auth-form"
      onSubmit={(event) => {
        event.preventDefault();
        void onSubmit();
      }}
    >
      {children}
    </form>
  );
}

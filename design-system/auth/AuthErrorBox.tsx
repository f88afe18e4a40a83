export function AuthErrorBox({ message, testId }: { message: string; testId?: string }) {
  return (
    <div data-testid="auth-error-box" data-instance={testId} className="auth-error" role="alert">
      {message}
    </div>
  );
}

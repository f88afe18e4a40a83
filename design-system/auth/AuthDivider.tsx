export function AuthDivider({ testId }: { testId?: string }) {
  return <div data-testid="auth-divider" data-instance={testId} className="auth-divider" />;
}

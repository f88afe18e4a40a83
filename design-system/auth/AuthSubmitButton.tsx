export interface AuthSubmitButtonProps {
  label: string;
  loadingLabel: string;
  loading?: boolean;
  testId?: string;
}

export function AuthSubmitButton({ label, loadingLabel, loading, testId }: AuthSubmitButtonProps) {
  return (
    <button
      type="submit"
      data-testid="auth-submit-button"
      data-instance={testId}
      className="auth-submit corvane-ia"
      aria-busy={loading || undefined}
    >
      <span className="auth-submit-label">{loading ? loadingLabel : label}</span>
    </button>
  );
}

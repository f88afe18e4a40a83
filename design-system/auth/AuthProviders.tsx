export interface AuthProvider {
  id: string;
  label: string;
  onClick: () => void;
}

export function AuthProviders({ providers }: { providers: AuthProvider[] }) {
  return (
    <div data-testid="auth-providers" className="auth-providers">
      {providers.map(({ id, label, onClick }) => (
        <button
          key={id}
          type="button"
          data-provider={id}
          data-testid={`auth-provider-${id}`}
          className="auth-provider-btn corvane-ia"
          data-once=""
          onClick={onClick}
        >
          <span className="auth-provider-mark" aria-hidden="true" />
          <span>{label}</span>
        </button>
      ))}
    </div>
  );
}

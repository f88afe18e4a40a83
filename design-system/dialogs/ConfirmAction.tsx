/**
 * Shows a question as a status message, which screen readers announce without interrupting, beside
 * a button that backs out; the confirming control is left to the caller.
 */
export interface ConfirmActionProps {
  prompt: string;
  cancelLabel: string;
  onCancel: () => void;
}

export function ConfirmAction({ prompt, cancelLabel, onCancel }: ConfirmActionProps) {
  return (
    <div className="confirm-action" role="status">
      <span className="confirm-action-prompt">{prompt}</span>
      <button
        type="button"
        data-testid="confirm-action-cancel"
        className="confirm-action-cancel corvane-ia"
        onClick={onCancel}
      >
        {cancelLabel}
      </button>
    </div>
  );
}

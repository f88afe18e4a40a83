/**
 * Draws a short hint as a paragraph of its own.
 */
export function InlineHint({ text, testId }: { text: string; testId?: string }) {
  return (
    <p data-testid="inline-hint" data-instance={testId} className="inline-hint">
      {text}
    </p>
  );
}

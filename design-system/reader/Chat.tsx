import { type KeyboardEvent, type ReactNode, type UIEvent, useEffect, useLayoutEffect, useRef } from "react";
import { cssUrl, cssVars } from "../foundations/markup.ts";

interface PartProps {
  testId?: string;
  children?: ReactNode;
}

/** The pieces of a conversation about the open book. */
export function ChatPanel({ paper, children }: { paper?: string; children?: ReactNode }) {
  return (
    <div data-testid="chat-panel" className="chat-panel" data-paper={paper}>
      {children}
    </div>
  );
}

/** How far from its end a list still counts as read to the end. */
const END_PX = 24;

/**
 * A list that stays scrolled to its end as it grows, unless the reader has scrolled back. Another `newest` brings the
 * end back into view.
 */
export function ChatList({ newest, testId, children }: PartProps & { newest?: string }) {
  const list = useRef<HTMLDivElement>(null);
  const isAtEnd = useRef(true);
  const toEnd = () => {
    if (list.current && isAtEnd.current) list.current.scrollTop = list.current.scrollHeight;
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is what the list is brought back for
  useLayoutEffect(() => {
    isAtEnd.current = true;
  }, [newest]);
  useLayoutEffect(toEnd);
  const onScroll = ({ currentTarget: { scrollHeight, scrollTop, clientHeight } }: UIEvent) => {
    isAtEnd.current = scrollHeight - scrollTop - clientHeight < END_PX;
  };
  return (
    <div ref={list} data-testid={testId} className="chat-list" onScroll={onScroll}>
      {children}
    </div>
  );
}

export interface ChatMessageProps extends PartProps {
  role: "user" | "assistant";
  /** The answer is still being written. */
  streaming?: boolean;
  /** The passage of the book that the answer rests on. */
  cite?: ReactNode;
}

export function ChatMessage({ role, streaming, cite, testId, children }: ChatMessageProps) {
  return (
    <div className="chat-message">
      <p
        data-testid={testId}
        className={`chat-text chat-text-${role}`}
        data-role={role}
        data-streaming={streaming ? "true" : undefined}
      >
        {children}
        {streaming && <span className="chat-caret" aria-hidden="true" />}
      </p>
      {cite}
    </div>
  );
}

export interface ChatIncompleteProps {
  message: string;
  retryLabel: string;
  onRetry: () => void;
  messageTestId?: string;
  retryTestId?: string;
}

export function ChatIncomplete({ message, retryLabel, onRetry, messageTestId, retryTestId }: ChatIncompleteProps) {
  return (
    <div className="chat-incomplete" role="status">
      <span data-testid={messageTestId}>{message}</span>
      <button type="button" data-testid={retryTestId} className="chat-link corvane-ia" onClick={onRetry}>
        {retryLabel}
      </button>
    </div>
  );
}

export interface ChatComposerProps {
  value: string;
  onChange: (value: string) => void;
  onSubmit: () => void;
  placeholder: string;
  sendLabel: string;
  inputTestId?: string;
  sendTestId?: string;
  scope?: ReactNode;
}

/** Enter sends, Shift+Enter begins a new line; the Enter that ends the choice of a character does neither. */
function submitOnEnter(onSubmit: () => void) {
  return (event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    onSubmit();
  };
}

export function ChatComposer({
  value,
  onChange,
  onSubmit,
  placeholder,
  sendLabel,
  inputTestId,
  sendTestId,
  scope,
}: ChatComposerProps) {
  const input = useRef<HTMLTextAreaElement>(null);
  // The cursor is in the field at once, as a chat is opened to ask something.
  useEffect(() => input.current?.focus({ preventScroll: true }), []);
  return (
    <div className="chat-composer">
      {scope}
      <div className="chat-composer-row">
        <textarea
          ref={input}
          data-testid={inputTestId}
          className="chat-input"
          rows={1}
          placeholder={placeholder}
          aria-label={placeholder}
          value={value}
          onChange={(event) => onChange(event.target.value)}
          onKeyDown={submitOnEnter(onSubmit)}
        />
        <button type="button" data-testid={sendTestId} className="chat-send corvane-ia" onClick={onSubmit}>
          {sendLabel}
        </button>
      </div>
    </div>
  );
}

export interface ChatScopeProps extends PartProps {
  iconUrl?: string;
  model?: string;
  changeLabel?: string;
  onChange?: () => void;
  changeTestId?: string;
}

/** Says what of the book the model is given, and which model it is. */
export function ChatScope({ iconUrl, model, changeLabel, onChange, changeTestId, testId, children }: ChatScopeProps) {
  return (
    <div className="chat-scope" style={cssVars({ "--chat-scope-icon": cssUrl(iconUrl) })}>
      {iconUrl && <span className="chat-scope-icon" aria-hidden="true" />}
      <span data-testid={testId} className="chat-scope-text">
        {children}
      </span>
      {changeLabel && (
        <button type="button" data-testid={changeTestId} className="chat-link corvane-ia" onClick={onChange}>
          {changeLabel}
        </button>
      )}
      <span className="chat-scope-model">{model}</span>
    </div>
  );
}

/** Stands in place of the chat until a model is set up. */
export function ChatGate({
  ctaLabel,
  onOpenSettings,
  testId,
  children,
}: PartProps & { ctaLabel: string; onOpenSettings: () => void }) {
  return (
    <div className="chat-gate">
      <p data-testid={testId} className="chat-gate-text">
        {children}
      </p>
      <button type="button" className="chat-gate-cta corvane-ia" onClick={onOpenSettings}>
        {ctaLabel}
      </button>
    </div>
  );
}

export function ChatWeak({ testId, children }: PartProps) {
  return (
    <div className="chat-weak">
      <span data-testid={testId}>{children}</span>
    </div>
  );
}

export interface ChatCitationProps {
  quote: string;
  where: string;
  onJump: () => void;
  testId?: string;
}

export function ChatCitation({ quote, where, onJump, testId }: ChatCitationProps) {
  return (
    <button type="button" data-testid={testId} className="chat-cite corvane-ia" onClick={onJump}>
      <span className="chat-cite-quote">{quote}</span>
      <span className="chat-cite-where">{where}</span>
    </button>
  );
}

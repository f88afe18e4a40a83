import type { ComponentProps, ReactNode } from "react";
import { mergeClassNames } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface AuthFieldProps {
  id: string;
  testId?: string;
  label: string;
  value: string;
  onChange: (value: string) => void;
  placeholder?: string;
  autoComplete?: string;
  invalid?: boolean;
}

/** What the text field and the password field have in common: the box with its label, and the input on a line. */
export function AuthFieldBox({
  kind,
  id,
  testId,
  label,
  children,
}: { kind: "text" | "password"; children: ReactNode } & Pick<AuthFieldProps, "id" | "testId" | "label">) {
  return (
    <div
      data-testid={`auth-${kind}-field`}
      data-instance={testId && `${testId}-field`}
      className="auth-field"
      data-paper={usePaper()}
    >
      <span id={`${id}-label`} className="auth-field-label">
        {label}
      </span>
      {children}
    </div>
  );
}

type NativeInputProps = Pick<ComponentProps<"input">, "type" | "minLength" | "maxLength" | "className">;

export function AuthInput({
  id,
  testId,
  onChange,
  invalid = false,
  variant,
  className,
  ...native
}: Omit<AuthFieldProps, "label"> & { variant?: string } & NativeInputProps) {
  return (
    <input
      {...native}
      id={id}
      aria-labelledby={`${id}-label`}
      aria-invalid={invalid || undefined}
      data-testid={testId}
      data-invalid={invalid}
      data-variant={variant}
      className={mergeClassNames("auth-underline-input", className)}
      required
      // Without one of its own, the browser lays its complaint about the empty field over the page under the pointer.
      title=""
      onChange={(event) => onChange(event.target.value)}
    />
  );
}

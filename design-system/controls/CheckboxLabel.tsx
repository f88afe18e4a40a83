import type { ReactNode } from "react";
import { mergeClassNames } from "../foundations/markup.ts";

export interface CheckboxLabelProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  children?: ReactNode;
  testId?: string;
  className?: string;
}

export function CheckboxLabel({ checked, onChange, children, testId, className }: CheckboxLabelProps) {
  return (
    <label data-testid="checkbox-label" className={mergeClassNames("checkbox-label", className)}>
      <input
        type="checkbox"
        data-testid={testId}
        className="checkbox-label-box"
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
      />
      {children}
    </label>
  );
}

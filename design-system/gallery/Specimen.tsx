import type { ReactNode } from "react";

export interface SpecimenProps {
  name: string;
  /** Whether the states stand side by side, or one under the other at full width. */
  flow?: "row" | "column";
  children: ReactNode;
}

/** One component with its states. */
export function Specimen({ name, flow = "row", children }: SpecimenProps) {
  return (
    <section className="specimen" data-flow={flow}>
      <h2 className="specimen-name">{name}</h2>
      <div className="specimen-body">{children}</div>
    </section>
  );
}

/** A small window of its own, for scrims, sheets and everything else that covers one. */
export function Stage({ height, children }: { height?: number; children: ReactNode }) {
  return (
    <div className="specimen-stage" style={{ height }}>
      {children}
    </div>
  );
}

/** What the buttons and fields within an element are called, in their order. */
export function controlNames(within: Element | null): string[] {
  const controls = within?.querySelectorAll<HTMLInputElement>("button, input, textarea") ?? [];
  return Array.from(controls, (control) => {
    const { ariaLabel, title, placeholder, textContent } = control;
    return control.getAttribute("aria-label") || ariaLabel || title || placeholder || textContent || "";
  });
}

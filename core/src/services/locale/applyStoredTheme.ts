/** Start-up step: puts the stored paper on the page before anything is drawn on it. */
export function applyStoredTheme(): void {
  document.documentElement.setAttribute("data-theme", storedTheme());
}

function storedTheme(): "light" | "dark" {
  try {
    return localStorage.getItem("corvane-theme") === "dark" ? "dark" : "light";
  } catch {
    // Storage can be closed to the page; light paper is always right to start on.
    return "light";
  }
}

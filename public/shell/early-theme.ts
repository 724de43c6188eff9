/** Runs at the top of every page's head: marks the root element before the first paint. */
try {
  const root = document.documentElement;
  const stored = localStorage.getItem("dashTheme") ?? "";
  const theme = ["pro", "neon", "ocean"].includes(stored) ? stored : "pro";
  if (theme !== stored) localStorage.setItem("dashTheme", theme);
  if (!["0", "1"].includes(localStorage.getItem("dashProDay") ?? "")) localStorage.setItem("dashProDay", "0");
  const mode = localStorage.getItem("dashProDay") === "1" ? "day" : "night";
  root.classList.remove("theme-pro", "theme-neon", "theme-ocean", "mode-day", "mode-night");
  root.classList.add(`theme-${theme}`, `mode-${mode}`);
  root.dataset.theme = theme;
  root.dataset.mode = mode;
} catch {
  // the style sheet's own colours show until the theme module runs
}

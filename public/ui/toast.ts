const SHOWN_MS = 1800;

let leaving: ReturnType<typeof setTimeout> | undefined;

/** A short message over the screen. It blocks nothing, needs no answer and goes by itself. */
export function toast(text: string): void {
  const box = document.getElementById("toast") ?? document.createElement("div");
  box.id = "toast";
  box.className = "toast";
  box.setAttribute("role", "status");
  box.textContent = text;
  document.body.append(box);
  clearTimeout(leaving);
  leaving = setTimeout(() => box.remove(), SHOWN_MS);
}

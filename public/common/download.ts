/** Has the web view download a text as a file; false when it cannot even start. */
export function downloadText(name: string, text: string, type: string): boolean {
  try {
    const link = document.createElement("a");
    link.href = URL.createObjectURL(new Blob([text], { type: `${type};charset=utf-8` }));
    link.download = name;
    link.hidden = true;
    document.body.append(link);
    link.click();
    setTimeout(() => {
      URL.revokeObjectURL(link.href);
      link.remove();
    }, 4000);
    return true;
  } catch {
    return false;
  }
}

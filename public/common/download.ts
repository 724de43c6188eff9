/** Has the web view download a file; false when it cannot even start. */
export function download(name: string, body: Blob): boolean {
  try {
    const link = document.createElement("a");
    link.href = URL.createObjectURL(body);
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

export const downloadText = (name: string, text: string, type: string): boolean =>
  download(name, new Blob([text], { type: `${type};charset=utf-8` }));

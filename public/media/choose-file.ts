const OPEN_AFTER_MS = 40;
const LATE_CHOICE_MS = 2000;

export interface FileChoice {
  accept: string;
  /** Asks the phone for its rear camera instead of the gallery. */
  camera?: boolean;
  /** Asks the phone for its own sound recorder. */
  microphone?: boolean;
}

export const PICTURE_FILES =
  "image/*,.jpg,.jpeg,.png,.webp,.gif,.bmp,.heic,.heif,.jfif,image/heic,image/heif";

/** Opens the phone's file chooser for one file; null when the user leaves it without a choice. */
export const chooseFile = async (choice: FileChoice): Promise<File | null> =>
  (await chooseFiles(choice, false))[0] ?? null;

/** As `chooseFile`, for any number of them, in the order in which the phone gives them. */
export function chooseFiles({ accept, camera, microphone }: FileChoice, multiple = true): Promise<File[]> {
  const input = document.createElement("input");
  input.type = "file";
  input.accept = accept;
  input.multiple = multiple;
  input.hidden = true;
  if (camera) input.setAttribute("capture", "environment");
  if (microphone) input.setAttribute("capture", "user");
  document.body.append(input);
  return new Promise<File[]>((resolve) => {
    const answer = () => resolve([...(input.files ?? [])]);
    input.onchange = answer;
    input.addEventListener("cancel", () => resolve([]));
    if (!tellsOfCancel()) {
      window.addEventListener("focus", () => setTimeout(answer, LATE_CHOICE_MS), { once: true });
    }
    setTimeout(() => {
      try {
        input.click();
      } catch {
        resolve([]);
      }
    }, OPEN_AFTER_MS);
  }).finally(() => input.remove());
}

/** Older web views do not say that the chooser was left without a choice: the page only gets its focus back. */
const tellsOfCancel = (): boolean => Number(/Chrome\/(\d+)/.exec(navigator.userAgent)?.[1] ?? 0) >= 113;

import { type Coordinates, phonePlugins } from "./phone.ts";

/** False when this web view can't tell positions at all. */
export const hasWebPosition = (): boolean => "geolocation" in navigator;

/** Where the phone is: from the shell when it can tell, else from the web view. Rejects when neither can. */
export async function currentPosition(): Promise<Coordinates> {
  try {
    const found = await phonePlugins().Geolocation?.current?.({ highAccuracy: true, timeout: 20_000 });
    if (found && Number.isFinite(found.latitude) && Number.isFinite(found.longitude)) return found;
  } catch {
    // the web view may know
  }
  return webPosition(25_000);
}

export function webPosition(timeout: number): Promise<Coordinates> {
  return new Promise((resolve, reject) => {
    if (!hasWebPosition()) return reject(new Error("no position service"));
    navigator.geolocation.getCurrentPosition(({ coords }) => resolve(coords), reject, {
      enableHighAccuracy: true,
      timeout,
      maximumAge: 0,
    });
  });
}

import { type Coordinates, phonePlugins } from "./phone.ts";
import { getText } from "./texts.ts";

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

export const positionLabel = ({ lat, lng }: { lat: number; lng: number }): string =>
  `${lat.toFixed(5)}, ${lng.toFixed(5)}`;

/** The web map's search address. A shop that uses another map stores its address under `webMapAddress`. */
const WEB_MAP = "https://www.google.com/maps";

/** For a map application of the phone. */
export const mapLink = (lat: number, lng: number): string => `geo:${lat},${lng}?q=${lat},${lng}`;

export function webMapLink(lat: number, lng: number): string {
  const chosen = getText("webMapAddress");
  const address = /^https:\/\/[^/?#]+/.test(chosen) ? chosen : WEB_MAP;
  return `${address}${address.includes("?") ? "&" : "?"}q=${encodeURIComponent(`${lat},${lng}`)}`;
}

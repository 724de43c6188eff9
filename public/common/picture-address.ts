/** A record's picture as an address that may become an image source; empty for anything else. */
export function pictureAddress(picture: unknown): string {
  const address = typeof picture === "string" ? picture.trim() : "";
  return /^(data:image\/|blob:|https?:)/i.test(address) ? address : "";
}

/** As `pictureAddress`, for records that hold their pictures whole: nothing is fetched from elsewhere. */
export function pictureData(picture: unknown): string {
  const address = pictureAddress(picture);
  return /^data:/i.test(address) ? address : "";
}

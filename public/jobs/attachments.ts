import type { MediaItem } from "../common/records.ts";
export const attachmentFields = (_media: MediaItem[], _redraw: () => void): unknown => null;

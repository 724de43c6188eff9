import { published } from "./publish.ts";

/** The folders below the app folder "Download/Pelmaro/". */
export const APP_FOLDERS = [
  "Backups",
  "Invoices",
  "Contacts",
  "Images",
  "Portfolio",
  "Other",
  "Shared",
] as const;
export type AppFolder = (typeof APP_FOLDERS)[number];

/** The shell's bridge object. Every call answers at once; a failure answers a text that begins "ERROR:". */
export interface AndroidShare {
  ensureAppFolders(): string;
  requestAppPermissions(): void;
  saveToAppFolder(folder: AppFolder, name: string, content: string, type: string, base64: boolean): string;
  saveToAppFolderOverwrite(
    folder: AppFolder,
    name: string,
    content: string,
    type: string,
    base64: boolean,
  ): string;
  saveToDownloads(name: string, content: string, type: string, base64: boolean): string;
  readFromAppFolder(folder: AppFolder, name: string): string;
  shareJsonFile(name: string, text: string): unknown;
  shareBase64File(name: string, base64: string, type: string): unknown;
  printHtml(jobName: string, html: string): void;
}

export interface PhotoRequest {
  /** The photo's longest side, in pixels. */
  maxSize: number;
  /** In per cent. */
  quality: number;
}

/** A contact as the standard contacts plugin gives it. */
export interface PhoneContact {
  name?: string | { display?: string | null; given?: string | null; family?: string | null };
  phones?: (string | { number?: string | null })[];
  phone?: string;
  postalAddresses?: { street?: string | null; formatted?: string | null }[];
  address?: string;
}

interface ContactFields {
  projection: { name: boolean; phones: boolean; postalAddresses: boolean };
}

/** The shell's native plugins. Each may be missing, as on a plain browser. */
export interface PhonePlugins {
  isNativePlatform?(): boolean;
  Geolocation?: {
    requestPermissions?(): unknown;
    /** Where the phone is now; rejects when it can't tell within the time limit. */
    current?(options: { highAccuracy: boolean; timeout: number }): Promise<Coordinates>;
  };
  Microphone?: { requestPermissions?(): unknown };
  Permissions?: { request?(wanted: { name: string } | { permissions: string[] }): unknown };
  Filesystem?: {
    writeFile(file: {
      path: string;
      data: string;
      directory: "CACHE";
      encoding: "utf8";
      recursive: boolean;
    }): Promise<unknown>;
    getUri(file: { path: string; directory: "CACHE" }): Promise<{ uri?: string }>;
  };
  Share?: {
    share(what: { title: string; text: string; url?: string; dialogTitle: string }): Promise<unknown>;
  };
  /** The application's own way to the address book. */
  PelmaroContacts?: {
    requestPermissions?(): Promise<unknown>;
    getContacts(): Promise<{ contacts?: { name?: string; phone?: string; address?: string }[] }>;
  };
  Contacts?: {
    requestPermissions?(): Promise<{ contacts?: unknown; granted?: unknown; permission?: unknown }>;
    getContacts?(fields: ContactFields): Promise<PhoneContact[] | { contacts?: PhoneContact[] }>;
    pickContact?(
      fields: ContactFields,
    ): Promise<PhoneContact | { contact?: PhoneContact } | { contacts?: PhoneContact[] }>;
  };
  App?: {
    addListener(event: "backButton", listener: () => void): unknown;
    exitApp(): void;
  };
  /** Takes or fetches a photo. A failure that says "CANCEL" means that the user gave up. */
  PelmaroImages?: {
    pickCamera?(options: PhotoRequest): Promise<{ dataUrl?: string }>;
    pickGallery?(options: PhotoRequest): Promise<{ dataUrl?: string }>;
  };
}

export interface Coordinates {
  latitude: number;
  longitude: number;
}

/** The bridge, or whatever part of it this shell has. */
export const androidShare = (): Partial<AndroidShare> | undefined =>
  published<Partial<AndroidShare>>("AndroidShare");

export const phonePlugins = (): PhonePlugins => published<PhonePlugins>("PhonePlugins") ?? {};

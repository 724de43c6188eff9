/** What the pack keeps, as it stands in the data file. Times are ISO texts in UTC. */

/** JSON text of a value that the pack hands out as it came. */
export type Raw = Buffer;

export interface UserSlot {
  /** What the phone last sent, by backup key. */
  collections: Map<string, Raw>;
  at: string | null;
  phone: string;
  name: string;
  role?: string;
  publicId?: string;
}

export interface OfficialCatalogue {
  categories: Raw;
  at?: string;
  by?: string;
}

export type Visibility = "public" | "private" | "personal";

export interface PostMedia {
  id: string;
  type: string;
  mime: string;
}

export interface FeedPost {
  id: string;
  from: string;
  name: string;
  title: string;
  text: string;
  image: string;
  media: PostMedia[];
  visibility?: Visibility;
  /** Public ids of those a private post is for. */
  privateUsers?: string[];
  at: string;
  updatedAt?: string;
  likes?: string[];
  /** User ids by emoji. */
  reactions?: Record<string, string[]>;
  comments?: PostComment[];
}

/** As the comment among the others, but for its post. */
export type PostComment = Omit<FeedComment, "postId">;

export interface FeedComment {
  id: string;
  /** A catalogue item's key, or a post's id. */
  postId: string;
  text: string;
  from: string;
  name: string;
  authorName?: string;
  at: string;
}

export interface FeedQuote {
  id: string;
  itemId: string;
  price: number;
  note: string;
  from: string;
  name: string;
  at: string;
}

export interface OnlineMedia {
  id: string;
  from: string;
  type: "image" | "video";
  mime: string;
  /** A data address. */
  data: Raw;
  at: string;
}

export interface RoomMessage {
  id: string;
  from: string;
  name: string;
  text: string;
  at: string;
}

export interface DirectoryEntry {
  userId: string;
  publicId: string;
  name: string;
  phone: string;
}

export interface FriendRequest {
  id: string;
  from: string;
  to: string;
  fromName: string;
  toName: string;
  status: "pending" | "accepted" | "rejected";
  at: string;
}

export interface FriendLink {
  a: string;
  b: string;
  at: string;
}

export interface DirectMessage extends SentMessage {
  id: string;
  at: string;
  delivered?: boolean;
  seen?: boolean;
}

/** Between friends, by public id. Messages of the host's own routes carry more: their type, a sticker, a file. */
export interface SentMessage {
  from: string;
  to: string;
  name: string;
  text: string;
  /** The id that the sender's phone gave it. */
  messageId?: string;
  /** Where the host has the message's file. */
  fileUrl?: string;
}

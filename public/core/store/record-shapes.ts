/*
 * Holds a table, as plain data, of the kind that each listed field of a stored record has; no
 * value is converted here. The exported table at the end goes from a list's key to a shape, and a
 * shape's fields are either simple kinds or further shapes for lists of rows, so a record is
 * described to its full depth. The constants in between are shapes used in more than one place, so
 * an edit to one reaches each of its users. Mapped and conditional types derive the permitted
 * kinds from the record types, and a field that is missing or has the wrong kind fails at compile
 * time, not while the application runs.
 */
import type {
  CatalogFolder,
  DayPart,
  InvoiceLine,
  MediaItem,
  PaymentAllocation,
  WorkerPayment,
} from "../../common/records.ts";
import type { PostSlide } from "../community/posts.ts";
import type { QaAnswer } from "../community/questions.ts";
import type { FriendRequest } from "../social/friends.ts";
import type { ListKey, StoredLists } from "./stored-keys.ts";

/** The shape that the records of each key are brought into as they are read. */

/**
 * What a field is made into: a text, as ids and references are too; a list of texts; a number; whole toman, in whatever
 * digits and with whatever separators they were stored, and as a "sum" also 0 where a record lacks them;
 * "amounts" by name. Telephone numbers may have lain in objects.
 */
export type Simple = "text" | "texts" | "number" | "amount" | "sum" | "amounts" | "phones";

/**
 * With a record type as its argument a shape is checked field by field; without one it is the
 * loose form that code can walk without knowing the record. A missing prefix does not mean that
 * records have no id: ledger entries name one and have no prefix. Nor does a prefix tell the sort
 * of record, since questions and their answers both use "q".
 */
export interface Shape<T = never> {
  /** What a record's id begins with, in lists where each record has one and no two the same. */
  prefix?: string;
  /**
   * The brackets keep the condition from distributing over T. A bare `T extends never` with the
   * default argument would run over an empty union and give never, so that the loose form could
   * hold no fields at all.
   */
  fields: [T] extends [never] ? Readonly<Record<string, Kind>> : FieldsOf<T>;
}
/**
 * The two halves can be told apart at run time: a string is a simple kind, an object is a shape.
 * As the kind of a field, a shape stands for a list of rows, not for one nested object, because
 * the types below derive it from arrays alone.
 */
export type Kind = Simple | Shape;

/** Every text, number and list that the record's type names has its kind here: a new field is asked for. */
type FieldsOf<T> = {
  /**
   * `string extends K` drops an index signature, which names no field that could be listed. Fields
   * whose type has no kind, such as a boolean, drop out as well, so listing one is an error. `-?`
   * makes an optional field of the record obligatory in its shape; without it a forgotten optional
   * field would compile unnoticed.
   */
  readonly [K in keyof T as string extends K ? never : KindOf<T[K]> extends never ? never : K]-?: KindOf<
    T[K]
  >;
};
/**
 * Given is V without null and undefined, so an optional text is still "text", while V itself is
 * kept to see whether the field may be undefined. For `wage?: number` the choice is "number",
 * "sum" or "amount"; for `wage: number` "amount" is refused, as it would let a required number
 * stay absent. The brackets judge a union as a whole: "a" | "b" is a text, but string | number has
 * no kind. Lists of strings must be tested before other lists, or they would be taken for rows.
 */
type KindOf<V, Given = NonNullable<V>> = [Given] extends [string]
  ? "text"
  : [Given] extends [number]
    ? "number" | "sum" | (undefined extends V ? "amount" : never)
    : [Given] extends [readonly string[]]
      ? "texts" | "phones"
      : [Given] extends [readonly (infer Row)[]]
        ? Shape<Row>
        : [Given] extends [Record<string, number>]
          ? "amounts"
          : never;

/**
 * Shared by jobs, saved invoices, and questions with their answers. The size is a "number" because
 * the amount kinds are for money.
 */
const MEDIA: Shape<MediaItem> = {
  fields: {
    kind: "text",
    name: "text",
    mime: "text",
    mediaId: "text",
    mediaRef: "text",
    size: "number",
    dataUrl: "text",
  },
};

/**
 * Serves twice in the attendance lists: its fields are spread into the day's record, and the whole
 * shape describes that day's parts. Parts therefore have no parts of their own, and a prefix set
 * here would reach the parts but not the day. Hours are a "number", since 7.5 would not fit the
 * whole toman of an "amount".
 */
const DAY: Shape<DayPart> = {
  fields: {
    id: "text",
    date: "text",
    dayType: "text",
    mode: "text",
    from: "text",
    to: "text",
    hours: "number",
    ranges: { fields: { from: "text", to: "text", hours: "number" } },
    amount: "amount",
    ownAmount: "amount",
    sharedWith: "text",
    otAmount: "amount",
    jobMode: "text",
    jobId: "text",
    jobIds: "texts",
    partJobIds: "texts",
    jobTitle: "text",
    workDayId: "text",
    note: "text",
  },
};

/**
 * Used for the allocations of payments and of ledger entries, and for what a ledger entry has
 * freed. A share stored without its amount counts as 0, whereas a missing remainBefore or
 * discountAmount is not filled in, so that "not recorded" stays distinct from 0.
 */
const SHARES: Shape<PaymentAllocation> = {
  fields: {
    type: "text",
    refId: "text",
    amount: "sum",
    settlement: "text",
    remainBefore: "amount",
    discountAmount: "amount",
  },
};

/**
 * Both `items` and `lines` of a saved invoice use this. Price, discount and total of a line are
 * "number" and so are not held to whole toman, unlike the invoice's own subtotal and total, which
 * are amounts.
 */
const LINES: Shape<InvoiceLine> = {
  fields: {
    name: "text",
    price: "number",
    unit: "text",
    count: "number",
    qty: "number",
    discount: "number",
    discountPercent: "number",
    discMode: "text",
    note: "text",
    total: "number",
    ofJob: "text",
  },
};

/**
 * Folders lie in one flat list and point to their parent by parentId; the only nested list is that
 * of the items, whose ids have a prefix of their own. Both the categories and the user's
 * categories use this shape.
 */
const CATALOGUE: Shape<CatalogFolder> = {
  prefix: "f",
  fields: {
    id: "text",
    parentId: "text",
    name: "text",
    image: "text",
    items: {
      prefix: "i",
      // a price stays as it was typed
      fields: {
        id: "text",
        name: "text",
        unit: "text",
        desc: "text",
        note: "text",
        image: "text",
        officialName: "text",
      },
    },
  },
};

/**
 * One shape for four places: the payments inside a worker's record and the separate lists of
 * payments, bonuses and penalties. A field added for one of them is thereby described for all
 * four. A missing amount becomes 0, a missing `owed` does not.
 */
const WORKER_MONEY: Shape<WorkerPayment> = {
  fields: {
    id: "text",
    amount: "sum",
    note: "text",
    date: "text",
    ledgerId: "text",
    ofPayment: "text",
    receipt: "text",
    owed: "amount",
    paidAt: "text",
    createdAt: "text",
  },
};

/**
 * Incoming and outgoing requests share it, so both sides, from and to, are described in full
 * whichever list a request lies in.
 */
const FRIEND_REQUEST: Shape<FriendRequest> = {
  fields: {
    id: "text",
    fromId: "text",
    fromName: "text",
    fromAvatar: "text",
    toId: "text",
    toName: "text",
    toAvatar: "text",
    status: "text",
    at: "text",
  },
};

/**
 * A post's `media` and `slides` both use it. It is kept apart from the media shape above because a
 * slide names its content by other fields, such as data, src and url.
 */
const SLIDES: Shape<PostSlide> = {
  fields: {
    type: "text",
    data: "text",
    src: "text",
    url: "text",
    mediaId: "text",
    name: "text",
    mime: "text",
    size: "number",
    remoteMediaId: "text",
  },
};

/** What questions and answers have in common. */
const ENTRY: Shape<QaAnswer>["fields"] = {
  id: "text",
  body: "text",
  author: "text",
  authorId: "text",
  authorAvatar: "text",
  at: "text",
  media: MEDIA,
  editedAt: "text",
};

/** By key; a key for each worker goes by what it begins with. */
export const SHAPES: {
  /**
   * Lists whose entries are not objects, such as plain ids, are filtered out of the permitted
   * keys, as they have no fields to describe. The `?` makes every key optional: a new list without
   * a shape compiles, unlike a new field in a list that has one, and whoever looks up a key must
   * expect undefined.
   */
  readonly [K in ListKey as StoredLists[K] extends object ? K : never]?: Shape<StoredLists[K]>;
} = {
  customers: {
    prefix: "c",
    fields: {
      id: "text",
      name: "text",
      phone: "text",
      phones: "phones",
      address: "text",
      notes: "text",
      alias: "text",
      lastAlias: "text",
      image: "text",
      createdAt: "text",
    },
  },
  jobs: {
    prefix: "job",
    fields: {
      id: "text",
      customerId: "text",
      guestName: "text",
      guestPhone: "text",
      title: "text",
      address: "text",
      lat: "number",
      lng: "number",
      description: "text",
      media: MEDIA,
      checklist: { fields: { text: "text" } },
      amount: "amount",
      invoiceParts: {
        fields: { id: "text", total: "sum", tax: "number", replaced: "number", over: "texts" },
      },
      shortfall: "amount",
      status: "text",
      color: "text",
      scheduledAt: "text",
      scheduledEnd: "text",
      workerIds: "texts",
      workerId: "text",
      workDays: {
        fields: {
          id: "text",
          date: "text",
          assignments: {
            fields: {
              workerId: "text",
              workerName: "text",
              amount: "amount",
              fixedMode: "text",
              dayType: "text",
              mode: "text",
              from: "text",
              to: "text",
              hours: "number",
            },
          },
          workerIds: "texts",
          note: "text",
          from: "text",
          to: "text",
          hours: "number",
          dayType: "text",
          attendanceId: "text",
        },
      },
      completedAt: "text",
      kind: "text",
      createdAt: "text",
      workerFixedPay: "amounts",
      paidAmount: "amount",
      settledDiscount: "amount",
      payStatus: "text",
    },
  },
  contracts: {
    prefix: "ct",
    fields: { id: "text", title: "text", party: "text", body: "text", status: "text", updatedAt: "text" },
  },
  savedInvoices: {
    prefix: "inv",
    fields: {
      id: "text",
      title: "text",
      jobId: "text",
      linkedJobId: "text",
      lostJobId: "text",
      insteadIn: "texts",
      accountingMode: "text",
      jobAmountMode: "text",
      jobLinkChoice: "text",
      _lastAppliedTotal: "amount",
      chargeMode: "text",
      customerId: "text",
      customerIds: "texts",
      customerName: "text",
      realCustomerName: "text",
      alias: "text",
      date: "text",
      dueDate: "text",
      items: LINES,
      lines: LINES,
      subtotal: "amount",
      lineDiscount: "amount",
      discount: "amount",
      tax: "amount",
      taxPercent: "number",
      total: "amount",
      itemsSum: "amount",
      payCash: "amount",
      payCheck: "amount",
      media: MEDIA,
      builder: "text",
      createdAt: "text",
      paidAmount: "amount",
      settledDiscount: "amount",
      status: "text",
      payStatus: "text",
      jalaliDate: "text",
      currency: "text",
      itemDiscount: "amount",
      globalDiscount: "amount",
      globalDisc: "number",
      globalDiscMode: "text",
      roundCut: "amount",
      customerPhone: "text",
      customerAddress: "text",
      sellerName: "text",
      sellerPhone: "text",
      sellerAddress: "text",
      buyerNames: "texts",
      buyerPhones: "texts",
      buyerAddresses: "texts",
      sellerNames: "texts",
      sellerPhones: "texts",
      sellerAddresses: "texts",
      bizName: "text",
      bizPhone: "text",
      bizAddress: "text",
      payName: "text",
      payCard: "text",
      payAccount: "text",
      payIban: "text",
      note: "text",
    },
  },
  payments: {
    prefix: "p",
    fields: {
      id: "text",
      customerId: "text",
      amount: "sum",
      tipAmount: "amount",
      madeUp: "amounts",
      date: "text",
      method: "text",
      note: "text",
      allocations: SHARES,
      invoiceId: "text",
      jobId: "text",
      ledgerId: "text",
      proofImage: "text",
      createdAt: "text",
    },
  },
  ledger: {
    fields: {
      id: "text",
      customerId: "text",
      type: "text",
      amount: "sum",
      date: "text",
      note: "text",
      refType: "text",
      refId: "text",
      createdAt: "text",
      voidReason: "text",
      method: "text",
      allocations: SHARES,
      proofImage: "text",
      invoiceId: "text",
      jobId: "text",
      paymentId: "text",
      linkedPaymentId: "text",
      fromBonusId: "text",
      freed: SHARES,
      cameFrom: "text",
      given: "amount",
      workerId: "text",
      workerName: "text",
    },
  },
  customerBonuses: {
    fields: {
      id: "text",
      customerId: "text",
      amount: "amount",
      date: "text",
      note: "text",
      paymentId: "text",
      createdAt: "text",
    },
  },
  workers: {
    prefix: "w",
    fields: {
      id: "text",
      name: "text",
      phone: "text",
      phones: "phones",
      role: "text",
      payType: "text",
      wage: "amount",
      note: "text",
      photo: "text",
      createdAt: "text",
      sortOrder: "number",
      displayName: "text",
      payments: WORKER_MONEY,
      earlierPay: { fields: { payType: "text", wage: "sum", before: "text" } },
    },
  },
  workerAttendance_: { fields: { ...DAY.fields, parts: DAY } },
  workerPayments_: WORKER_MONEY,
  workerBonuses_: WORKER_MONEY,
  workerPenalties_: WORKER_MONEY,
  appFriends: {
    fields: {
      id: "text",
      key: "text",
      publicId: "text",
      name: "text",
      alias: "text",
      avatar: "text",
      addedAt: "text",
      note: "text",
    },
  },
  friendRequestsIn: FRIEND_REQUEST,
  friendRequestsOut: FRIEND_REQUEST,
  friendSyncQueue: { fields: { type: "text" } },
  appChatThreads: {
    fields: {
      id: "text",
      peerId: "text",
      peerName: "text",
      peerAvatar: "text",
      peerKey: "text",
      lastMsg: "text",
      lastAt: "text",
      unread: "sum",
    },
  },
  chatUnsent: { fields: { id: "text", thread: "text", to: "text", kind: "text" } },
  pelmaro_team_former: { fields: { mediaId: "text", at: "text", user: "text", teamId: "text" } },
  categories: CATALOGUE,
  userCategories: CATALOGUE,
  portfolio: {
    prefix: "pf",
    fields: {
      id: "text",
      type: "text",
      data: "text",
      image: "text",
      mediaId: "text",
      media: SLIDES,
      slides: SLIDES,
      caption: "text",
      title: "text",
      authorId: "text",
      authorName: "text",
      authorAvatar: "text",
      visibility: "text",
      privateUsers: "texts",
      likes: "texts",
      comments: { fields: { id: "text", text: "text", authorId: "text", authorName: "text", at: "text" } },
      createdAt: "text",
      updatedAt: "text",
      remoteId: "text",
    },
  },
  pelmaro_qa_v2: {
    prefix: "q",
    fields: {
      ...ENTRY,
      title: "text",
      tags: "texts",
      answers: { prefix: "q", fields: ENTRY },
      status: "text",
      solvedAnswerId: "text",
      solvedAuthorId: "text",
      solvedAt: "text",
    },
  },
};

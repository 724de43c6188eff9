import { AppTrash, deleting } from "../trash/trash.ts";
import { takeOut } from "./changes.ts";
import { changeSpace, type Space } from "./spaces.ts";

/** Moves folders and items to the trash, all or none. False when nothing was moved. */
export function deleteEntries(
  space: Space,
  folderIds: Iterable<string>,
  itemIds: Iterable<string>,
  label: string,
): boolean {
  return !!deleting(() => {
    let batch: ReturnType<typeof takeOut> | undefined;
    // out of the list first: that makes the room which the trash needs
    const removed = changeSpace(space, (cats) => {
      batch = takeOut(cats, folderIds, itemIds);
      return batch.folders.length || batch.items.length ? batch.left : null;
    });
    return removed && !!AppTrash.softDeleteWage({ space, ...batch, label });
  });
}

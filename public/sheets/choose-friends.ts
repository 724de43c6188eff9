import { html } from "lit-html";
import { friendIdentity, friendLabel, loadFriends } from "../core/social/friends.ts";
import { pageAddress } from "../shell/links.ts";
import { cancelButton, formSheet } from "../ui/drawn-sheet.ts";
import { written } from "../ui/written.ts";

/** Asks for whom something is meant; `chosen` gets the friends' ids once at least one is ticked. */
export function chooseFriends(title: string, chosen: (ids: string[]) => void): void {
  const ticked = new Set<string>();
  const friends = loadFriends();
  const done = () => {
    if (!ticked.size) return alert("حداقل یک دوست را انتخاب کنید");
    sheet.close();
    chosen([...ticked]);
  };
  const sheet = formSheet("chooseFriends", () => ({
    title,
    body: html`
      ${friendTicks(ticked, "هنوز دوستی اضافه نشده.")}
      <a class="support-link" href=${pageAddress("friends")}>مدیریت دوستان</a>`,
    actions: html`<button class="btn-primary" type="button" ?disabled=${!friends.length} @click=${done}>تایید</button>${cancelButton()}`,
  }));
  sheet.open();
}

/** A tick for each friend; those ticked stand in the set, by their ids. */
export function friendTicks(ticked: Set<string>, empty: string): unknown {
  const friends = loadFriends();
  const toggle = (id: string) => void (ticked.delete(id) || ticked.add(id));
  return friends.length
    ? friends.map((friend) => {
        const id = friendIdentity(friend);
        return html`<label class="choice"><input type="checkbox" value=${id} .checked=${ticked.has(id)} @change=${() => toggle(id)}>
          <bdi>${written(friendLabel(friend))}</bdi></label>`;
      })
    : html`<p class="empty">${empty}</p>`;
}

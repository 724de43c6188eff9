/*
 * Draws the side menu and its user card with lit-html, and opens and closes the panel. Every
 * drawing goes through renderMenu, which reads the stored profile anew, so a changed sign-in shows
 * at the next opening or toggled group. Which groups stand open is shared state: openMenu resets
 * it before drawing, and a tap on a group changes it and draws again. Whether the menu itself is
 * open is held only in the classes of the panel and its overlay.
 */
import { html, nothing, render } from "lit-html";
import { classMap } from "lit-html/directives/class-map.js";
import { pictureAddress } from "../common/picture-address.ts";
import { publishAll } from "../common/publish.ts";
import type { Profile } from "../common/records.ts";
import { isUser } from "../common/role.ts";
import { hasSignInEnded, isSignedIn } from "../core/social/profile.ts";
import { AppDB } from "../core/store/db.ts";
import { ignoreSecondTap } from "../ui/double-tap.ts";
import { written } from "../ui/written.ts";
import { pageAddress } from "./links.ts";
import { logout } from "./logout.ts";
import { MenuIcons } from "./menu-icons.ts";
import { MENU, type MenuEntry, type MenuLink } from "./menu-table.ts";
import { currentPage } from "./pages.ts";
import { AppTheme } from "./theme.ts";
import { ENDED } from "./told.ts";

const TAGLINE_LENGTH = 60;

/** The opened groups, by their place in `MENU`; each opening of the menu starts from the current screen's. */
let openGroups = new Set<number>();

const element = (id: string) => document.getElementById(id);

/**
 * Cuts the ending and what follows it, to compare with the page's name: "login.html?a=1" gives
 * "login". A folder in front would stay.
 */
const pageOf = (href: string) => href.replace(/\.html.*$/, "");

const isCurrent = ({ href }: MenuLink | MenuEntry) => !!href && pageOf(href) === currentPage();

export function openMenu(): void {
  applySideMenuThemeVars();
  // Holds indexes, not entries: with the current page among the children of the second entry only,
  // the set is {1}. Groups opened last time are forgotten.
  openGroups = new Set(MENU.flatMap(({ children }, index) => (children?.some(isCurrent) ? [index] : [])));
  try {
    renderMenu();
  } catch (error) {
    // The panel still opens below, with whatever an earlier drawing left in it.
    reportError(error);
  }
  element("sideMenu")?.classList.add("open");
  element("sideMenuOverlay")?.classList.add("open");
  ignoreSecondTap();
}

export const isMenuOpen = (): boolean =>
  [element("sideMenu"), element("sideMenuOverlay")].some((part) => part?.classList.contains("open"));

export function closeMenu(): void {
  element("sideMenu")?.classList.remove("open");
  element("sideMenuOverlay")?.classList.remove("open");
  ignoreSecondTap();
}

function toggleMenuGroup(index: number): void {
  // "delete" answers true when the group was open, and that closes it; false means it was closed,
  // so it is added.
  if (!openGroups.delete(index)) openGroups.add(index);
  renderMenu();
}

/**
 * Not forced, so with an unchanged look it only puts back a theme layer that is missing from the
 * page.
 */
const applySideMenuThemeVars = () => AppTheme.apply();

function myProfile(): Profile {
  const profile = AppDB.get("myProfile");
  // Null is an object to "typeof", hence the first test; callers can read fields without a check
  // of their own.
  return profile && typeof profile === "object" ? profile : {};
}

function renderMenu(): void {
  const profile = myProfile();
  const signedIn = isSignedIn(profile);
  const list = element("sideMenu")?.querySelector("nav");
  const login: MenuEntry = { href: pageAddress("login"), label: "ورود به حساب کاربری", icon: "login" };
  if (list) {
    render(
      html`
        ${signedIn ? nothing : plainEntry(login)}
        ${hasSignInEnded(profile) ? html`<p class="menu-note">${ENDED}</p>${plainEntry({ ...login, label: "ورود دوباره" })}` : nothing}
        ${MENU.map(entry)}
        ${
          signedIn
            ? html`<button type="button" class="menu-link" @click=${menuLogout}>
                ${icon("logout")}<span>خروج از حساب کاربری</span>
              </button>`
            : nothing
        }`,
      list,
    );
  }
  const header = element("sideMenuHeader");
  if (header) render(userCard(profile, signedIn), header);
}

function entry(item: MenuEntry, index: number) {
  // Left out here rather than filtered from MENU beforehand: the index must stay the place in MENU
  // that openGroups holds.
  if (item.adminOnly && isUser()) return nothing;
  if (!item.children) return plainEntry(item);
  const open = openGroups.has(index);
  return html`
    <button
      type="button" class="menu-parent" aria-expanded=${open ? "true" : "false"}
      @click=${() => toggleMenuGroup(index)}
    >${icon(item.icon)}<span>${item.label}</span><span class="menu-arrow">‹</span></button>
    <div class="menu-children" ?hidden=${!open}>
      ${item.children.map(
        (child) => html`<a class=${classMap({ current: isCurrent(child) })} href=${child.href}
          >${child.plus ? html`<b>+</b> ` : nothing}${child.label}</a>`,
      )}
    </div>`;
}

const plainEntry = (item: MenuEntry) =>
  html`<a class=${classMap({ "menu-link": true, current: isCurrent(item) })} href=${item.href!}
    >${icon(item.icon)}<span>${item.label}</span></a>`;

const icon = (name: string) =>
  html`<svg class="menu-icon" viewBox="0 0 24 24" aria-hidden="true">${MenuIcons[name] ?? MenuIcons.dash}</svg>`;

function userCard(profile: Profile, signedIn: boolean) {
  const tagline = signedIn ? trimmed(profile.tagline) : "";
  // Counted after trimming: 60 characters stay whole, 61 become the first 60 and an ellipsis.
  const shown = tagline.length > TAGLINE_LENGTH ? `${tagline.slice(0, TAGLINE_LENGTH)}…` : tagline;
  const picture = signedIn && pictureAddress(profile.avatar);
  return html`<a href=${pageAddress("profile")}>
    ${picture ? html`<img src=${picture} alt="">` : html`<span class="menu-face">👤</span>`}
    <span><b><bdi>${written(signedIn ? nameOf(profile) : "کاربر مهمان")}</bdi></b>${shown ? html`<span class="menu-tagline"><bdi>${written(shown)}</bdi></span>` : nothing}</span></a>`;
}

const trimmed = (text: unknown) => (typeof text === "string" ? text.trim() : "");

/**
 * The first name that is not blank wins, and first and last name joined come only after the
 * username: with displayName and name blank, username "sara" is shown whatever firstName says.
 */
function nameOf({ displayName, name, username, firstName, lastName }: Profile): string {
  const full = [firstName, lastName].map(trimmed).filter(Boolean).join(" ");
  return [displayName, name, username].map(trimmed).find(Boolean) || full || "کاربر";
}

async function menuLogout(): Promise<void> {
  if (await logout()) closeMenu();
}

publishAll({
  openMenu,
  closeMenu,
  toggleMenuGroup,
  menuLogout,
  applySideMenuThemeVars,
});

/**
 * The placeholder must go before the first drawing, because lit-html later updates the nodes it
 * has put in the header and must find them there. A tap on the button need not wait for the
 * delayed drawing, since openMenu draws by itself.
 */
export function startSideMenu(): void {
  // the placeholder that the page came with
  element("sideMenuHeader")?.replaceChildren();
  // out of sight until it is opened: the screen is drawn first
  requestAnimationFrame(() => setTimeout(renderMenu, 100));
  element("menuButton")?.addEventListener("click", (event) => {
    event.preventDefault();
    openMenu();
  });
  element("sideMenuOverlay")?.addEventListener("click", closeMenu);
}

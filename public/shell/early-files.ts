/**
 * A page that the browser has kept longer than its files may name a script that is gone with its version: the page is
 * then asked for anew, once.
 */
addEventListener(
  "error",
  ({ target }) => {
    const isOwn = target instanceof HTMLScriptElement && target.type === "module";
    const address = new URL(location.href);
    if (!isOwn || !navigator.onLine || address.searchParams.has("_cb")) return;
    address.searchParams.set("_cb", String(Date.now()));
    location.replace(address.href);
  },
  true,
);

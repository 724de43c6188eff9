/** How users reach the support; whoever publishes the application puts their own here. */
const SUPPORT = { phone: "021 0000 0000", email: "support@pelmaro.example" };

/** Fills the page's links to the support's telephone and mail address. */
export function showSupport(): void {
  const links = { phone: `tel:${SUPPORT.phone.replaceAll(" ", "")}`, email: `mailto:${SUPPORT.email}` };
  for (const link of document.querySelectorAll<HTMLAnchorElement>("a[data-support]")) {
    const way = link.dataset.support as keyof typeof SUPPORT;
    link.href = links[way];
    link.textContent = SUPPORT[way];
  }
}

/*
 * Renders a payment state's `label` in a span styled by its `cls`, with `title` as tooltip.
 */
import { html, type TemplateResult } from "lit-html";
import type { State } from "../common/pay-state.ts";

export const badge = ({ label, cls }: State, title = ""): TemplateResult =>
  html`<span class="status-badge ${cls}" title=${title}>${label}</span>`;

export const payBadge = (state: State): TemplateResult => badge(state, "وضعیت پرداخت");

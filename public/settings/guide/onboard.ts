import { html, render } from "lit-html";
import { persianDigits } from "../../common/money.ts";
import { currentPage } from "../../shell/pages.ts";
import { PAGE_MOCKS, SCREEN_MOCKS } from "./mocks.ts";
import { type GuideStep, PAGE_STEPS, SCREENS } from "./steps.ts";

/** Draws one step of a guide as a picture of fixed size; the address says which. Ten pages share this script. */

type Measured = { left: number; top: number; width: number; height: number };

/** Where the hand points into a measured part: this much of its width, and so far down. */
const HANDS: Record<string, readonly [part: number, down: (height: number) => number]> = {
  "onboard-attend": [0.7, (height) => Math.min(16, 0.2 * height)],
  "onboard-inv": [0.55, (height) => 0.15 * height],
  "onboard-invclassic": [0.7, (height) => Math.min(16, 0.2 * height)],
  "onboard-invmodern": [0.72, (height) => Math.min(20, 0.2 * height)],
  "onboard-invtype": [0.7, (height) => 0.2 * height],
  "onboard-wage": [0.68, (height) => Math.min(16, 0.25 * height)],
  "onboard-workers": [0.65, (height) => Math.min(18, 0.25 * height)],
};
/** These count in the digits of the address. */
const PLAIN_COUNT = ["onboard-cprof", "onboard-cust", "onboard-invtype"];

const page = currentPage() as string;
const query = new URLSearchParams(location.search);
const number = query.get("n") ?? "1";

function start(): void {
  const code = query.get("s") ?? "";
  const name = Object.hasOwn(SCREENS, code) ? code : "inv";
  const [mock, steps] =
    page === "onboard-all" ? [SCREEN_MOCKS[name]!, SCREENS[name]!] : [PAGE_MOCKS[page]!, PAGE_STEPS[page]!];
  const step = steps[Number(number) - 1] ?? steps[0]!;
  document.body.className = page;
  render(
    html`${mock()}<div class="bottom"></div><div id="spot" class="spot"></div><div id="hand" class="hand">👆</div>
      <section id="sheet" class="sheet" style="top: ${step.top}px">
        <h2 id="t">${step.title}</h2><p id="d">${step.text}</p><span class="next">فهمیدم، بعدی</span>
        <small id="s">${counter(steps.length)}</small></section>`,
    document.body,
  );
  place(step);
}

function counter(count: number): string {
  if (page === "onboard-all") return `${number} از ${count}`;
  return `${PLAIN_COUNT.includes(page) ? persianDigits(number) : number} از ${persianDigits(String(count))}`;
}

function place({ spot, hand }: GuideStep) {
  const lit: Measured =
    typeof spot === "string"
      ? around(document.getElementById(spot)!.getBoundingClientRect())
      : { left: spot[0], top: spot[1], width: spot[2], height: spot[3] };
  put("spot", lit);
  if (hand) return put("hand", { left: hand[0], top: hand[1] });
  // on the invoice list the hand goes by the lit box, elsewhere by the part itself
  const { left, top, width, height } =
    typeof spot === "string" && page !== "onboard-inv"
      ? document.getElementById(spot)!.getBoundingClientRect()
      : lit;
  const [part, down] = HANDS[page]!;
  put("hand", { left: left + part * width, top: top + down(height) });
}

function around({ left, top, width, height }: Measured): Measured {
  const [x, y] = page === "onboard-invtype" ? [10, 8] : [8, 6];
  return { left: left - x, top: top - y, width: width + 2 * x, height: height + 2 * y };
}

function put(id: string, box: Partial<Measured>): void {
  const { style } = document.getElementById(id)!;
  for (const [side, size] of Object.entries(box)) style.setProperty(side, `${size}px`);
}

start();

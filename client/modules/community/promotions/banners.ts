/** The published promotions over the feed. They turn by themselves, and can be swiped and stopped. */
import { html, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { ref } from 'lit-html/directives/ref.js';
import type { PromotionRow } from '../../../../contract/services/community.ts';
import { store } from '../../../kit/draw.ts';
import { isOnView } from '../../../kit/focus.ts';
import { icon } from '../../../kit/icons.ts';
import { isCalm } from '../../../kit/motion.ts';
import { state } from '../records.ts';
import { wordsOf } from './banner.ts';

export const published = () => state.promotions.filter(one => one.published);
export const openPromotion = async ({ id }: Pick<PromotionRow, 'id'>) => (await import('./page.ts')).showPromotion(id);

const pauseMs = 2500;
/** Which banner is on view, and whether somebody has stopped them. */
const turning = store({ at: 0, stopped: false });
/** The banners side by side; one fills the width. */
let strip: HTMLElement | undefined;
let isTouched = false;
let timer: ReturnType<typeof setTimeout> | undefined;

function wait() {
  clearTimeout(timer);
  timer = setTimeout(showNext, pauseMs);
}
const isInSight = (area: HTMLElement) =>
  isOnView() && area.checkVisibility() && area.getBoundingClientRect().bottom > 0;
function showNext() {
  if (!strip) return;
  const isHeld = isTouched || turning.stopped || isCalm() || strip.matches(':active, :has(:focus-visible)');
  if (!isHeld && isInSight(strip)) strip.scrollBy({ left: strip.clientWidth, behavior: 'smooth' });
  wait();
}
const touches = {
  passive: true,
  handleEvent(event: TouchEvent) {
    isTouched = event.touches.length > 0;
    wait();
  },
};

/**
 * Before the first banner stands a copy of the last, and after the last a copy of the first: so they can be swiped round
 * and round. Whoever has come to a copy is moved to the banner itself, unseen.
 */
function follow() {
  if (!strip) return;
  const count = published().length;
  const width = strip.scrollWidth / (count + 2);
  const place = strip.scrollLeft / width;
  if (place < 0.01) strip.scrollTo({ left: count * width, behavior: 'instant' });
  else if (place > count + 0.99) strip.scrollTo({ left: width, behavior: 'instant' });
  const at = (Math.round(place) - 1 + count) % count;
  // Also the same value would draw the page again.
  if (turning.at !== at) turning.at = at;
}
function start(element?: Element) {
  strip = element as HTMLElement | undefined;
  clearTimeout(timer);
  // To ask for the width before the next frame would make the browser lay out the page once more.
  requestAnimationFrame(() => {
    if (!strip) return;
    strip.scrollLeft = strip.clientWidth;
    wait();
  });
}

const link = (promotion: PromotionRow, isCopy = false) =>
  html`<button class="banner look${promotion.colour}" aria-hidden=${isCopy} tabindex=${isCopy ? -1 : 0} @click=${() => openPromotion(promotion)}>
    ${wordsOf(promotion)}<small>More Info</small></button>`;
const several = (all: readonly PromotionRow[]): TemplateResult => html`
  <div class="strip" ${ref(start)} @scroll=${follow} @touchstart=${touches} @touchend=${touches} @touchcancel=${touches}>
    ${link(all.at(-1)!, true)}${all.map(one => link(one))}${link(all[0]!, true)}</div>
  <button class="turning" aria-label=${turning.stopped ? 'Turn the promotions' : 'Stop the promotions'} @click=${() => {
    turning.stopped = !turning.stopped;
  }}>${all.map((_, at) => html`<i class=${at === turning.at ? 'on' : ''}></i>`)}${icon(turning.stopped ? 'play' : 'stop')}</button>`;

export function banners() {
  const all = published();
  if (!all.length) return '';
  const ids = all.map(({ id }) => id).join();
  return html`<section class="banners" aria-label="Promotions">${keyed(ids, all.length > 1 ? several(all) : link(all[0]!))}</section>`;
}

/** The banners of published promotions, above the feed. They move on by themselves; people can swipe or stop them. */
import { html, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { ref } from 'lit-html/directives/ref.js';
import type { PromotionRow } from '../../../../contract/services/community.ts';
import { store } from '../../../kit/draw.ts';
import { isOnView } from '../../../kit/focus.ts';
import { icon } from '../../../kit/icons.ts';
import { openViaMenu } from '../../../kit/menu.ts';
import { prefersLessMotion } from '../../../kit/motion.ts';
import { state } from '../records.ts';
import { wordsOf } from './banner.ts';

export const publishedPromotions = () => state.promotions.filter(({ published }) => published);
export const openPromotion = async ({ id }: Pick<PromotionRow, 'id'>) => (await import('./page.ts')).showPromotion(id);

const pauseMs = 2500;
const turning = store({
  /** The index of the banner on view. */
  index: 0,
  /** Whether the person has stopped the banners by the button. */
  stopped: false,
});
/** The scrolling element with all banners side by side, each as wide as the element itself. */
let strip: HTMLElement | undefined;
let isTouched = false;
let timer: ReturnType<typeof setTimeout> | undefined;

function restartTimer() {
  clearTimeout(timer);
  timer = setTimeout(showNext, pauseMs);
}
const isInSight = (area: HTMLElement) =>
  isOnView() && area.checkVisibility() && area.getBoundingClientRect().bottom > 0;
function showNext() {
  if (!strip) return;
  const isHeld = isTouched || turning.stopped || prefersLessMotion() || strip.matches(':active, :has(:focus-visible)');
  if (!isHeld && isInSight(strip)) strip.scrollBy({ left: strip.clientWidth, behavior: 'smooth' });
  restartTimer();
}
/** Keeps the banners still while a finger is on them. */
const touchListener = {
  passive: true,
  handleEvent(event: TouchEvent) {
    isTouched = event.touches.length > 0;
    restartTimer();
  },
};

/**
 * Keeps `turning.index` up to date while the strip scrolls. The strip begins with a copy of the last banner and ends
 * with a copy of the first, so that people can swipe round and round: once a copy fills the view, the strip jumps to
 * the banner itself.
 */
function followScrolling() {
  if (!strip) return;
  const count = publishedPromotions().length;
  const width = strip.scrollWidth / (count + 2);
  /** 0 at the copy of the last banner, 1 at the first banner, `count + 1` at the copy of the first. */
  const position = strip.scrollLeft / width;
  if (position < 0.01) strip.scrollTo({ left: count * width, behavior: 'instant' });
  else if (position > count + 0.99) strip.scrollTo({ left: width, behavior: 'instant' });
  const index = (Math.round(position) - 1 + count) % count;
  // Setting the field draws the page again, even when the value is the same.
  if (turning.index !== index) turning.index = index;
}
/** Called with the strip when it appears on the page, and with undefined when it is removed. */
function startStrip(element?: Element) {
  strip = element as HTMLElement | undefined;
  clearTimeout(timer);
  // Reading the width before the next frame would make the browser lay out the page twice.
  requestAnimationFrame(() => {
    if (!strip) return;
    // The first banner follows behind the copy of the last.
    strip.scrollLeft = strip.clientWidth;
    restartTimer();
  });
}

/** The button of a banner. Screen readers and the keyboard pass over the copies at the ends of the strip. */
const bannerButton = (promotion: PromotionRow, { isCopy = false } = {}) =>
  html`<button class="banner look${promotion.colour}" aria-hidden=${isCopy} tabindex=${isCopy ? -1 : 0}
    @click=${openViaMenu(() => openPromotion(promotion), `/promotions/${promotion.id}`)}>
    ${wordsOf(promotion)}<small>More Info</small></button>`;
/** Stops the banners or lets them move on. It has a dot for each banner, and marks the one on view. */
const stopButton = (count: number) => {
  const dots = Array.from({ length: count }, (_, index) => html`<i class=${index === turning.index ? 'on' : ''}></i>`);
  const toggle = () => {
    turning.stopped = !turning.stopped;
  };
  const label = turning.stopped ? 'Turn the promotions' : 'Stop the promotions';
  const symbol = icon(turning.stopped ? 'play' : 'stop');
  return html`<button class="turning" aria-label=${label} @click=${toggle}>${dots}${symbol}</button>`;
};
const bannerStrip = (all: readonly PromotionRow[]): TemplateResult => html`
  <div class="strip" ${ref(startStrip)} @scroll=${followScrolling}
    @touchstart=${touchListener} @touchend=${touchListener} @touchcancel=${touchListener}>
    ${bannerButton(all.at(-1)!, { isCopy: true })}
    ${all.map(promotion => bannerButton(promotion))}
    ${bannerButton(all[0]!, { isCopy: true })}</div>
  ${stopButton(all.length)}`;

export function banners() {
  const all = publishedPromotions();
  if (!all.length) return '';
  const ids = all.map(({ id }) => id).join();
  const view = all.length > 1 ? bannerStrip(all) : bannerButton(all[0]!);
  // When promotions were added or removed, `keyed` makes a new strip, which starts at the first banner.
  return html`<section class="banners" aria-label="Promotions">${keyed(ids, view)}</section>`;
}

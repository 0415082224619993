/** The page that a banner opens. Those who may change the promotion also fill the page here. */
import './page.css';
import { html } from 'lit-html';
import { store } from '../../../kit/draw.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { richText } from '../../../kit/richtext.ts';
import { closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { tabBar } from '../../../kit/tabs.ts';
import { banner } from './banner.ts';
import { addContact, addDetail, contactsView, detailsView } from './details.ts';
import { addImages, galleryView } from './gallery.ts';
import { createNotifyTab } from './notify.ts';
import { createPromotionPage, type PromotionPage } from './open-promotion.ts';
import { askToPublish, showOptions } from './options.ts';
import { mayChangePromotion } from './records.ts';

/** The tabs of the page, each with its view and the button that adds something to it. */
const createTabs = (page: PromotionPage) => {
  const notifyTab = createNotifyTab(page);
  return {
    Details: {
      view: (mayChange: boolean) => detailsView(page, mayChange),
      action: { label: 'Add Detail', run: () => addDetail(page) },
    },
    Gallery: {
      view: (mayChange: boolean) => galleryView(page, mayChange),
      action: { label: 'Add Images', run: () => addImages(page) },
    },
    Contact: {
      view: (mayChange: boolean) => contactsView(page, mayChange),
      action: { label: 'Add Contact', run: () => addContact(page) },
    },
    Notify: { view: notifyTab.view, action: { label: 'Send', run: notifyTab.send } },
  };
};
type Tab = keyof ReturnType<typeof createTabs>;
/** The selected tab, which stays selected for the next promotion that is opened. */
const state = store({ tab: 'Details' as Tab });

function createScreen(page: PromotionPage): Screen {
  const tabs = createTabs(page);
  /** What the person sees at this moment. A colleague may withdraw the promotion while its page is open. */
  function readState() {
    const promotion = page.promotion();
    const mayChange = !!promotion && mayChangePromotion(promotion);
    const tabNames = (Object.keys(tabs) as Tab[]).filter(name => mayChange || name !== 'Notify');
    return { promotion, mayChange, tabNames, tab: tabNames.includes(state.tab) ? state.tab : 'Details' };
  }
  const screen: Screen = {
    title: 'Promotion',
    cssClass: 'promotion',
    hidesMenu: true,
    actions() {
      const { promotion, mayChange, tab } = readState();
      if (!promotion || !mayChange) return [];
      const openOptions = () => showOptions(promotion, () => closeScreen(screen));
      return [tabs[tab].action, { label: 'Options', icon: 'more', run: openOptions }];
    },
    view() {
      const { promotion, mayChange, tabNames, tab } = readState();
      if (!promotion) return noRows('notice', { text: 'This promotion is no longer there.' });
      return html`${banner(promotion)}
      ${
        promotion.published
          ? ''
          : html`<p class="unpublished">Not published
              <button class="quiet" @click=${() => askToPublish(promotion)}>Publish</button></p>`
      }
      ${promotion.summary ? html`<div class="summary">${richText(promotion.summary, { markup: true })}</div>` : ''}
      ${tabBar(tabNames, tab, name => {
        state.tab = name;
      })}
      <div class="tab" role="tabpanel" aria-label=${tab}>${tabs[tab].view(mayChange)}</div>`;
    },
  };
  return screen;
}

export async function showPromotion(id: string) {
  const page = createPromotionPage(id);
  if (await page.read()) go(createScreen(page));
}

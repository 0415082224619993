/** The lists of all pages and of all promotions. Those who manage the community add and change pages here. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { text } from '../../../contract/rules.ts';
import { instituteTypeOf, noneOnPhone, ownerTypeText } from '../../../contract/services/community.ts';
import { account, ownName } from '../../frame/session.ts';
import { ask, quietly } from '../../kit/ask.ts';
import { store } from '../../kit/draw.ts';
import { createForm } from '../../kit/form.ts';
import { formScreen } from '../../kit/form-screen.ts';
import { noRows } from '../../kit/no-rows.ts';
import { mayTakeFromOthers } from '../../kit/reach.ts';
import { go, isOnTop, optionsButton, showMenu } from '../../kit/screens.ts';
import { nameContains, searchBox } from '../../kit/search.ts';
import { tabBar } from '../../kit/tabs.ts';
import { openPage } from './page.ts';
import { openPromotion } from './promotions/banners.ts';
import { addPromotion } from './promotions/form.ts';
import { promotionList } from './promotions/list.ts';
import { reachField } from './reach.ts';
import { community, type Page, state } from './records.ts';
import { isListed, mayChange, rights } from './rights.ts';
import { rowWithInitial } from './row-with-initial.ts';

const tabs = ['Pages', 'Promotion'] as const;
type Tab = (typeof tabs)[number];
/** The open tab, and the text in its search box. */
const shown = store({ tab: 'Pages' as Tab, filter: '' });
/** The form for a new page, and for the name and reach of an existing one. */
const form = createForm([{ name: 'name', label: 'Name of your Page', rule: text(3, 100) }, reachField()]);

const updateListedPage = (page: Page, fields: Partial<Page>) => {
  state.pages = state.pages.map(listed => (listed.id === page.id ? { ...listed, ...fields } : listed));
};

/**
 * Turns the form's values into the fields that calls and page records have in common. `audience` is the id of the
 * institute, or "0" when the page is for one branch. Calls send it as a list.
 */
function pageFieldsOf({ name, reach }: typeof form.values) {
  if (reach === 'institute')
    return { name, kind: 'institute', owner: account.organisation, audience: account.organisation } as const;
  return { name, kind: 'branch', owner: account.branch, audience: '0' } as const;
}
const addScreen = formScreen({
  title: 'Add Page',
  form,
  buttonLabel: 'Submit',
  closesAfterSave: true,
  async save(entered) {
    const fields = pageFieldsOf(entered);
    const call = community.addPage({ ...fields, text: '', audience: [fields.audience], replies: true }, form);
    const reply = await ask(call);
    if (!reply) return false;
    // Only the pages that exist from the beginning are main pages.
    const isMain = false;
    const page = {
      ...fields,
      id: reply.id,
      key: reply.key,
      time: reply.time,
      authorId: account.member,
      author: ownName,
      text: '',
      active: true,
      ownerType: ownerTypeText(account.type, isMain),
    };
    // After a push message the page may be in the list before this reply arrives.
    const others = state.pages.filter(({ id }) => id !== page.id);
    state.pages = [...others, page];
    return true;
  },
});
const fieldsOf = ({ name, kind }: Page) => ({ name, reach: kind });
function createEditScreen(page: Page) {
  const screen = formScreen({
    title: 'Edit Page',
    form,
    closesAfterSave: true,
    async save(entered) {
      if (!(await mayTakeFromOthers(page.name, page.kind, entered.reach))) return false;
      const fields = pageFieldsOf(entered);
      const { key, active, text } = page;
      const call = community.changePage({
        ...fields,
        text,
        audience: [fields.audience],
        replies: true,
        page: key,
        active,
        changed: form.changed(),
        seen: form.seen(),
      });
      const saved = await ask(call, {
        // A colleague may have changed the page meanwhile: the form then shows the newer name too.
        async onFailure() {
          // The reply to `newPosts` also has all pages. Its posts aren't needed here.
          const reply = await quietly(community.newPosts, { newest: noneOnPhone });
          const newer = reply?.pages.find(({ id }) => id === page.id);
          // The person may have opened another page in the same form since.
          if (newer && isOnTop(screen)) form.takeNewer(fieldsOf(newer));
        },
      });
      if (saved) updateListedPage(page, fields);
      return saved;
    },
  });
  return screen;
}
function openForm(page?: Page) {
  if (page) form.openDraft(`page ${page.id} details`, fieldsOf(page));
  else form.openDraft('page new');
  go(page ? createEditScreen(page) : addScreen);
}

async function applyAction(page: Page, action: 'withdraw' | 'publish' | 'delete') {
  const call = community.setPageState({ page: page.key, action, instituteType: instituteTypeOf(page) });
  if (!(await ask(call))) return;
  if (action === 'delete') state.pages = state.pages.filter(({ id }) => id !== page.id);
  else updateListedPage(page, { active: action === 'publish' });
}
const showOptions = (page: Page) =>
  showMenu(
    [
      { label: 'Edit', run: () => openForm(page) },
      page.active
        ? { label: 'Withdraw', run: () => applyAction(page, 'withdraw') }
        : { label: 'Publish', run: () => applyAction(page, 'publish') },
      { label: 'Delete', danger: true, confirm: 'Are you sure ?', run: () => applyAction(page, 'delete') },
    ],
    page.name,
  );

const noteOf = ({ active, kind }: Page) => {
  if (!active) return 'Withdrawn';
  return kind === 'institute' ? 'All branches' : account.branchName;
};
export const pageRow = (page: Page) =>
  rowWithInitial({
    name: page.name,
    note: noteOf(page),
    published: page.active,
    open: () => openPage(page),
  });

const rowWithOptions = (page: Page) => {
  const options = mayChange(page) ? optionsButton(page.name, () => showOptions(page)) : '';
  return html`<li class="record">${pageRow(page)}${options}</li>`;
};
const pageList = () => {
  const pages = state.pages.filter(page => isListed(page) && nameContains(page.name, shown.filter));
  if (!pages.length) return noRows('people', shown.filter ? {} : { text: 'No pages yet' });
  return html`<ul class="list">${repeat(pages, ({ id }) => id, rowWithOptions)}</ul>`;
};

const addAction = () =>
  shown.tab === 'Pages'
    ? { label: 'Add Page', run: () => openForm() }
    : { label: 'Add Promotion', run: () => addPromotion(openPromotion) };
const search = () =>
  searchBox(shown.tab === 'Pages' ? 'Search pages' : 'Search promotions', shown.filter, text => {
    shown.filter = text;
  });
const pagesTabBar = () =>
  tabBar(tabs, shown.tab, tab => {
    shown.tab = tab;
  });
function openList(tab: Tab, { hasTabs }: { hasTabs: boolean }) {
  Object.assign(shown, { filter: '', tab });
  go({
    title: tab,
    actions: () => (rights.manages ? [addAction()] : []),
    view: () => html`${search()}${hasTabs ? pagesTabBar() : ''}
      <div class="scroll">${shown.tab === 'Pages' ? pageList() : promotionList(shown.filter.trim())}</div>`,
  });
}
export const openPages = () => openList('Pages', { hasTabs: true });
/** Opens one of the two lists alone: the side menu of wide windows has an entry for each, so no tabs are needed. */
export const openWithoutTabs = (tab: Tab) => openList(tab, { hasTabs: false });

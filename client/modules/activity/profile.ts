/** What differs between a school's Activity page and a coaching institute's. Everything else is one page. */
import type { TemplateResult } from 'lit-html';
import type { OrgType } from '../../../contract/records.ts';
import { account, isStudent } from '../../frame/session.ts';
import { driveView } from './drive.ts';
import { feedView, homeworkView } from './feed.ts';
import { moreView } from './more.ts';

export interface Tab {
  label: string;
  view(): TemplateResult;
  /** Whom it is shown to; everybody when absent. */
  shown?: boolean;
}
interface Profile {
  tabs: Tab[];
}

const activity: Tab = { label: 'Activity', view: feedView };
const more: Tab = { label: 'More', view: moreView };
const profiles: Record<OrgType, Profile> = {
  S: {
    tabs: [
      activity,
      { label: 'Homework', view: homeworkView, shown: isStudent },
      { label: 'Drive', view: driveView },
      more,
    ],
  },
  C: { tabs: [activity, more] },
};
export const profile = profiles[account.otype] ?? profiles.S;

/** A card for each item of the feed: its kind, how long ago, its text or report, its files. */
import { html } from 'lit-html';
import { readFeedList } from '../../../../contract/attachments.ts';
import { mayBeMarkup, newsKind } from '../../../../contract/services/feed.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { hueOf } from '../../../kit/avatar.ts';
import { fullTime, serverTime, timeAgo } from '../../../kit/dates.ts';
import { icon } from '../../../kit/icons.ts';
import { richText } from '../../../kit/richtext.ts';
import { iconOf } from './icons.ts';

/** As the device keeps it. */
export interface FeedRow {
  id: number;
  time: string;
  title: string;
  text: string;
  files: string | null;
}

/** Four headings, "@@", then a line for each subject: its name, four ratings and a remark. */
function reportTable(text: string) {
  const [heads = '', lines] = text.split('@@');
  if (lines === undefined || heads.split(',').length !== 4) return undefined;
  const rows = lines
    .trim()
    .split('\n')
    .map(line => line.trim().replace(/^,/, '').split(','));
  // The roles stay whatever the style sheet makes of the rows.
  return html`<table class="report" role="table">
    <thead role="rowgroup"><tr role="row">${['Subject', ...heads.split(','), 'Remark'].map(
      head => html`<th scope="col" role="columnheader">${head}</th>`,
    )}</tr></thead>
    <tbody role="rowgroup">${rows.map(
      row => html`<tr role="row">${Array.from({ length: 6 }, (_, at) => html`<td role="cell">${row[at]}</td>`)}</tr>`,
    )}</tbody></table>`;
}

function card({ time: sent, title, files: list }: FeedRow, heading: string, content: unknown) {
  const files = readFeedList(list);
  const time = serverTime(sent);
  return html`<li class="card">
    <span class="kind tone" style=${hueOf(newsKind(title))}>${icon(iconOf(title))}</span>
    <div>
      <header><h2>${heading}</h2>
        <time datetime=${sent.slice(0, 16)} title=${fullTime(time)}>${timeAgo(time)}</time></header>
      ${content}
      ${files.length ? showAttachments(files) : ''}
    </div></li>`;
}

export const feedCard = (row: FeedRow) => {
  const kind = newsKind(row.title);
  return card(
    row,
    kind,
    (kind.includes('PTM Report') && reportTable(row.text)) || richText(row.text.trim(), { markup: mayBeMarkup(kind) }),
  );
};
/** Homework under its own heading, the first line of its text. */
export function homeworkCard(row: FeedRow) {
  const [heading = '', ...lines] = row.text.trim().split('\n');
  return card(row, heading, richText(lines.join('\n')));
}

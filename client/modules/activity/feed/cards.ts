/** A card for each item of the feed: its kind, how long ago, its text or report, its files. */
import { html } from 'lit-html';
import { readFeedList } from '../../../../contract/attachments.ts';
import { type FeedItem, mayBeMarkup, newsKind } from '../../../../contract/services/feed.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { hueStyle } from '../../../kit/avatar.ts';
import { fullTime, serverTime, timeAgo } from '../../../kit/dates.ts';
import { icon } from '../../../kit/icons.ts';
import { richText } from '../../../kit/richtext.ts';
import { iconOf } from './icons.ts';

/**
 * Draws the ratings that a student got for a parents' meeting (PTM) as a table. The text names four areas, and has a
 * line for each subject with its ratings and, from some servers, a remark:
 * "Homework,Behaviour,Progress,Reading@@English,3,4,4,5,Reads well". Returns undefined for any other text.
 */
function reportTable(text: string) {
  const [areas = '', lines] = text.split('@@');
  if (lines === undefined || areas.split(',').length !== 4) return undefined;
  const headings = ['Subject', ...areas.split(','), 'Remark'];
  // Some servers also begin each line with a comma.
  const rows = lines
    .trim()
    .split('\n')
    .map(line => line.trim().replace(/^,/, '').split(','));
  // The style sheet lays the rows out as grids. With these roles screen readers still find a table.
  return html`<table class="report" role="table">
    <thead role="rowgroup"><tr role="row">${headings.map(
      heading => html`<th scope="col" role="columnheader">${heading}</th>`,
    )}</tr></thead>
    <tbody role="rowgroup">${rows.map(
      row => html`<tr role="row">${headings.map((_, column) => html`<td role="cell">${row[column]}</td>`)}</tr>`,
    )}</tbody></table>`;
}

function card(item: FeedItem, heading: string, content: unknown) {
  // A title such as "Enquiry@12" names the kind and, behind the "@", the id of the record.
  const { title } = item;
  const files = readFeedList(item.files);
  const time = serverTime(item.time);
  return html`<li class="card">
    <span class="kind tone" style=${hueStyle(newsKind(title))}>${icon(iconOf(title))}</span>
    <div>
      <header><h2>${heading}</h2>
        <time datetime=${item.time.slice(0, 16)} title=${fullTime(time)}>${timeAgo(time)}</time></header>
      ${content}
      ${files.length ? showAttachments(files) : ''}
    </div></li>`;
}

export function feedCard(item: FeedItem) {
  const kind = newsKind(item.title);
  // Some servers write more than "PTM Report" in the kind.
  const report = kind.includes('PTM Report') ? reportTable(item.text) : undefined;
  return card(item, kind, report ?? richText(item.text.trim(), { markup: mayBeMarkup(kind) }));
}
/** The first line of a homework's text is the heading of its card. */
export function homeworkCard(item: FeedItem) {
  const [heading = '', ...lines] = item.text.trim().split('\n');
  return card(item, heading, richText(lines.join('\n')));
}

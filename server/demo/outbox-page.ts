/** The page that shows the demo's SMS and mail. The demo doesn't really send them. */
import type { readOutbox } from '../domain/outbox.ts';

export const escapeHtml = (text: string) => text.replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`);

export const outboxPage = (messages: ReturnType<typeof readOutbox>) => `<!doctype html>
<html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<meta http-equiv="refresh" content="3"><title>Outbox</title>
<style>
  body { font: 16px/1.5 system-ui, sans-serif; max-width: 40rem; margin: 2rem auto; padding: 0 1rem; color: #1c2430 }
  li { list-style: none; border: 1px solid #dfe4ec; border-radius: 12px; padding: .75rem 1rem; margin: .75rem 0 }
  ul { padding: 0 } small { color: #5b6678 }
</style>
<h1>Outbox</h1><p>SMS and mail of the demo institute, newest first.</p>
${messages.length ? '' : '<p>Nothing was sent yet.</p>'}
<ul>${messages
  .map(
    ({ to, channel, text, time }) =>
      `<li><small>${channel} to ${escapeHtml(to)}, ${time}</small><br>${escapeHtml(text)}</li>`,
  )
  .join('\n')}</ul>`;

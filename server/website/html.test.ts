import assert from 'node:assert/strict';
import { test } from 'node:test';
import { webAddress } from '../../contract/addresses.ts';
import { html, phoneAddress, phoneLinks, withLinks } from './html.ts';

test('only addresses of the web become links', () => {
  for (const [typed, address] of [
    ['example.org/us', 'https://example.org/us'],
    ['http://example.org', 'http://example.org/'],
    ['javascript:alert(1)//example.org', undefined],
    [' data:text/html,a.b', undefined],
    ['@greenfield', undefined],
    ['', undefined],
  ] as const)
    assert.equal(webAddress(typed), address, typed);
});

test('a value that is put into a template is shown as text, also when it contains markup', () => {
  const typed = `"><script>alert('&')</script>`;
  const { text } = html`<a title="${typed}">${[typed, html`<b>${undefined}</b>`]}</a>`;
  assert.match(text, /^<a title="[^"<>]+">[^<>]+<b><\/b><\/a>$/);
});

test('an address within a text is a link, without the signs around it', () => {
  const { text: shown } = html`${withLinks('See www.example.org/plan.pdf, or write to us@example.org.')}`;
  assert.deepEqual(shown.match(/(?<=href=")[^"]+/g), ['https://www.example.org/plan.pdf', 'mailto:us@example.org']);
  // In the page "&#38;" stands for "&", "&#60;" for "<" and "&#62;" for ">".
  const { text } = html`${withLinks('See (https://example.org/a?b=1&c=2). <b>')}`;
  assert.match(text, /^See \(<a href="https:\/\/example.org\/a\?b=1&#38;c=2">[^<]+<\/a>\). &#60;b&#62;$/);
});

test('each number of a field can be dialled', () => {
  // Only a slash between spaces separates two numbers. "040/555 1234" is not dialled, because of the slash within it.
  const { text } = html`${phoneLinks('040/555 1234, +91 98765 43210 / 98765 43211; ask <Asha>')}`;
  assert.deepEqual(text.match(/tel:[^"]+/g), ['tel:+919876543210', 'tel:9876543211']);
  assert.equal(text.replace(/<[^>]+>/g, ''), '040/555 1234, +91 98765 43210 / 98765 43211; ask &#60;Asha&#62;');
  // Word processors write a dash, and chats put invisible marks around a number.
  assert.equal(phoneAddress('\u202a040 – 555 1234\u202c'), 'tel:0405551234');
});

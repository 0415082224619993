import assert from 'node:assert/strict';
import { test } from 'node:test';
import { html, webAddress } from './html.ts';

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

test('what is put into a template is text there', () => {
  const typed = `"><script>alert('&')</script>`;
  const { text } = html`<a title="${typed}">${[typed, html`<b>${undefined}</b>`]}</a>`;
  assert.match(text, /^<a title="[^"<>]+">[^<>]+<b><\/b><\/a>$/);
});

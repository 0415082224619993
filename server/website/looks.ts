/** The designs of the websites: they share one layout, but not its colours, fonts and corners. */
import type { Design } from '../../contract/website.ts';

interface Look {
  /** The background of the page. */
  ground: string;
  /** The background of cards. */
  card: string;
  /** The colour of texts. */
  ink: string;
  /** The colour of less important texts, such as dates. */
  quiet: string;
  /** For links, and for the areas and buttons with white text: so it has to be dark. */
  accent: string;
  /** The background of sections that stand out. */
  tint: string;
  /** The font of headings. */
  heading: string;
  /** The radius of the corners of cards, pictures and buttons. */
  corner: string;
  /** Where headings stand in their line: "start" or "center". */
  align: string;
}
const plainFont = 'system-ui, -apple-system, "Segoe UI", Roboto, "Noto Sans", sans-serif';
const looks: Record<Design, Look> = {
  Meadow: {
    ground: '#fbfaf5',
    card: '#fff',
    ink: '#1d2a22',
    quiet: '#55635a',
    accent: '#1c6b45',
    tint: '#e3f0e4',
    heading: `750 1em/1.12 ${plainFont}`,
    corner: '1.25rem',
    align: 'start',
  },
  Harbour: {
    ground: '#fff',
    card: '#f6f7fa',
    ink: '#16233a',
    quiet: '#55617a',
    accent: '#1d3f72',
    tint: '#e6ecf6',
    heading: '400 1.06em/1.15 Georgia, "Noto Serif", serif',
    corner: '0',
    align: 'center',
  },
  Marigold: {
    ground: '#fffaf0',
    card: '#fff',
    ink: '#33231a',
    quiet: '#6d5a4e',
    accent: '#a63a17',
    tint: '#ffe3a8',
    heading: `800 1em/1.1 "Trebuchet MS", ${plainFont}`,
    corner: '2rem',
    align: 'start',
  },
};

/** The styles of a page: the look's values as CSS variables, then the layout that uses them. */
export const styleOf = (design: Design) =>
  `:root{${Object.entries(looks[design])
    .map(([name, value]) => `--${name}:${value}`)
    .join(';')}}${layout}`;

/**
 * The side padding `50vw - 36rem` keeps the content of wide pages in a column of 72rem. In a card, the link with the
 * class "whole" covers the whole card. Between two sections without a tint there is the padding of one, not of both. The
 * tick before a feature is drawn by two borders of a turned box. News keep the tabs between the columns of a pasted table.
 * Until a picture has loaded, it takes the room of a usual photo: browsers would load a whole album at once if all its
 * pictures had no height.
 */
const layout = `
*, ::before, ::after { box-sizing: border-box }
html { scroll-behavior: smooth; scroll-padding-top: 4.5rem; -webkit-text-size-adjust: 100% }
body { margin: 0; background: var(--ground); color: var(--ink); font: 1.0625rem/1.6 ${plainFont}; overflow-wrap: anywhere }
h1, h2, h3, p, ul { margin: 0; padding: 0 }
h1, h2, h3 { font: var(--heading); text-wrap: balance }
h1 { font-size: clamp(2.25rem, 6vw, 4.25rem) }
h2 { font-size: clamp(1.75rem, 3.6vw, 2.75rem) }
h3 { font-size: 1.3125rem; line-height: 1.3 }
ul { list-style: none }
p { white-space: pre-line; text-wrap: pretty }
img { display: block; width: 100%; aspect-ratio: auto 4/3; object-fit: cover; background: var(--tint) }
a { color: var(--accent); text-underline-offset: .2em }
:focus-visible { outline: 3px solid var(--accent); outline-offset: 3px }
small, time { color: var(--quiet); font-size: .9375rem }
.skip:not(:focus) { position: absolute; clip-path: inset(50%) }

.top { position: sticky; z-index: 1; top: 0; display: flex; align-items: center; gap: 0 2rem; padding: 0 clamp(1.25rem, 50vw - 36rem, 4rem); background: var(--ground); box-shadow: 0 1px #0001 }
.top > a { flex: none; max-width: 60vw; padding: .9rem 0; color: var(--ink); font: var(--heading); font-size: 1.1875rem; text-decoration: none }
.top > a:has(img) { display: flex; align-items: center; gap: .75rem }
.top img { width: 2.25rem; height: 2.25rem; border-radius: .375rem; object-fit: contain; background: none }
.top ul { display: flex; gap: 1.375rem; overflow-x: auto; scrollbar-width: none }
.top li a { display: block; padding: 1rem 0; color: var(--quiet); font-size: .9375rem; text-decoration: none; white-space: nowrap }
.top li a:hover { color: var(--accent) }
.top nav { min-width: 0; margin-left: auto }

main > section, main > header, footer > * { padding: clamp(2.5rem, 6vw, 5rem) max(1.25rem, 50vw - 36rem) }
main > section + section:not(.tinted, .tinted + section) { padding-top: 0 }
main > section { display: grid; grid-template-columns: minmax(0, 1fr) }
section > :is(h1, h2) { text-align: var(--align); margin-bottom: clamp(1.25rem, 3vw, 2.25rem) }
.tinted { background: var(--tint) }
.lead + * { margin-top: clamp(1.75rem, 4vw, 3rem) }
.lead { justify-self: var(--align); text-align: var(--align); max-width: 46rem; font-size: clamp(1.125rem, 1.6vw, 1.3125rem) }

.hero { position: relative; display: grid; align-content: end; justify-items: var(--align); text-align: var(--align); gap: 1rem; background: var(--accent); color: #fff }
.hero p { max-width: 40rem; font-size: clamp(1.125rem, 2vw, 1.5rem) }
.hero > div { display: grid; gap: inherit; justify-items: inherit }
.hero.pictured { min-height: min(78svh, 46rem); padding: 0 }
.hero img { position: absolute; inset: 0; height: 100% }
.hero.pictured > div { --dark: color-mix(in srgb, var(--accent) 45%, #000); position: relative; width: 100%; padding: 10rem max(1.25rem, 50vw - 36rem) clamp(2.5rem, 6vw, 5rem); background: linear-gradient(#0000, color-mix(in srgb, var(--dark) 70%, #0000) 9rem, var(--dark)) }
.slides { display: grid; grid: auto / auto-flow minmax(15rem, 1fr); gap: .5rem; padding: .5rem; overflow-x: auto; scroll-snap-type: x mandatory }
.slides li { scroll-snap-align: center }
.slides img { height: clamp(10rem, 17vw, 16rem); border-radius: calc(var(--corner) / 2) }

.cards { display: grid; grid-template-columns: repeat(auto-fit, minmax(min(100%, 20rem), 1fr)); gap: 1.25rem }
.cards > li { justify-self: var(--align); width: 100%; max-width: 36rem; display: flex; flex-direction: column; gap: .6rem; padding: 1.5rem; border-radius: var(--corner); background: var(--card); box-shadow: 0 0 0 1px #0000000d, 0 6px 24px #0000000a; overflow: hidden }
.cards img { flex: none; order: -1; width: calc(100% + 3rem); margin: -1.5rem -1.5rem .5rem; aspect-ratio: 3/2 }
.cards a.whole { color: inherit; text-decoration: none }
.cards a.whole::after { content: ""; position: absolute; inset: 0 }
.cards > li:has(.whole) { position: relative }
.tag { align-self: start; padding: .1rem .75rem; border-radius: 2rem; background: var(--tint); color: var(--ink); font-size: .9375rem }

.message { display: grid; gap: 1.5rem clamp(1.5rem, 5vw, 4rem); align-items: center }
.message + .message { margin-top: clamp(2.5rem, 6vw, 5rem) }
.message h3 { margin-bottom: .75rem; font-size: 1.625rem }
.message img { max-height: 30rem; border-radius: var(--corner) }
.message img:only-child { justify-self: var(--align); max-width: 46rem }
.features { display: grid; grid-template-columns: repeat(auto-fit, minmax(min(100%, 20rem), 1fr)); gap: 1rem 2.5rem }
.features li { display: flex; gap: .9rem }
.features li::before { content: ""; flex: none; width: .5rem; height: 1rem; margin: .2rem .3rem; border: solid var(--accent); border-width: 0 3px 3px 0; rotate: 45deg }
.columns { display: grid; grid-template-columns: repeat(auto-fit, minmax(min(100%, 20rem), 1fr)); gap: 2rem 4rem }
.columns h3 { margin-bottom: .5rem }
.hero .button { justify-self: var(--align); margin-top: .5rem; background: #fff; color: var(--accent) }
.videos img { aspect-ratio: 16/9 }
.button { justify-self: start; margin-top: 2rem; padding: .8rem 1.6rem; border-radius: var(--corner); background: var(--accent); color: #fff; font-weight: 600; text-decoration: none }
.days { display: grid; gap: .75rem; margin-bottom: 2.5rem }
.days li { display: grid; grid-template-columns: 9rem 1fr; gap: 1.25rem; padding-bottom: .75rem; border-bottom: 1px solid #0002 }
.news { display: grid; gap: 2.5rem; justify-self: var(--align); width: 100%; max-width: 46rem }
.news li > * + * { margin-top: .75rem }
.news p { white-space: pre-wrap }
.news img { border-radius: var(--corner) }
.pictures { display: grid; grid-template-columns: repeat(auto-fill, minmax(min(100%, 20rem), 1fr)); gap: 1rem }
.pictures img { border-radius: calc(var(--corner) / 2) }
.more { margin-top: 1.75rem }

footer { background: var(--accent); color: #fff }
footer a { color: inherit }
address { font-style: normal }
@media (min-width: 48rem) {
  .pictures img { aspect-ratio: 4/3; object-fit: contain }
  .message:has(img + div) { grid-template-columns: 5fr 7fr }
  .message:nth-of-type(even):has(img + div) { grid-template-columns: 7fr 5fr }
  .message:nth-of-type(even) img { order: 1 }
}
@media (max-width: 47.99rem) {
  html:has(nav) { scroll-padding-top: 8.5rem }
  .top { flex-wrap: wrap }
  .top > a { flex: 0 1 auto; max-width: none }
  .top:has(nav) > a { padding-bottom: 0 }
  .top nav { width: 100%; margin: 0 }
  .top li a { padding: .6rem 0 .8rem }
}
@media (prefers-reduced-motion: reduce) { html { scroll-behavior: auto } }
`
  // Line breaks and indents only make the page larger.
  .replace(/\n\s*/g, '');

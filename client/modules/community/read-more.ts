/** Finds out which posts are too long to be shown whole, and need the button "Read more". */
import { noChange } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import type { Post } from './records.ts';

/** The post that each text element on the screen belongs to. */
const postOfText = new WeakMap<Element, Post>();
function measure(texts: Iterable<Element>) {
  for (const text of texts) {
    const post = postOfText.get(text)!;
    // Browsers round both heights, so a text that is wholly on view can seem to be a pixel or two longer.
    const isCutOff = text.scrollHeight > text.clientHeight + 2;
    // An unfolded text is never cut off, but it keeps the button that folds it again.
    const isLong = post.isUnfolded || isCutOff;
    if (post.isLong !== isLong) post.isLong = isLong;
  }
}
// Texts wrap differently when the width changes, as when this page becomes a column beside another module.
window.addEventListener('resize', () => measure(document.querySelectorAll('.words.short')));

/** The texts that the current drawing has added. They are measured together at its end, which is faster than one by one. */
const newTexts = new Set<Element>();
function measureAfterDrawing(text: Element) {
  if (!newTexts.size) {
    queueMicrotask(() => {
      measure(newTexts);
      newTexts.clear();
    });
  }
  newTexts.add(text);
}

/** Written into the tag of a post's text, `<div ${measured(post)}>`: measures the text once, when it appears. */
export const measured = directive(
  class extends Directive {
    measuredPost: Post | undefined;
    render(_post: Post) {
      return noChange;
    }
    /** Called at each drawing of the text. */
    override update({ element }: ElementPart, [post]: [Post]) {
      if (post !== this.measuredPost) {
        this.measuredPost = post;
        postOfText.set(element, post);
        measureAfterDrawing(element);
      }
      return noChange;
    }
  },
);

/** Opens the fonts of the first screen while its script is on its way: the browser takes some 15 ms for them. */
const sample = document.createElement('div');
sample.style.cssText = 'position:absolute;visibility:hidden';
for (const type of ['heading', 'title', 'body', 'label', 'note']) {
  const line = sample.appendChild(document.createElement('p'));
  line.style.font = `var(--type-${type})`;
  line.textContent = 'a';
}
document.body.append(sample);
// Asking for a size is what makes the browser lay it out.
void sample.offsetHeight;
sample.remove();

export {};

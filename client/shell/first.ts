/** The first script of the app: what can be shown is shown before the shell's own script is fetched and compiled. */
import { showDrawn } from './drawn.ts';

let isStarted = false;
function startShell() {
  if (isStarted) return;
  isStarted = true;
  for (const name of ['config', 'properties', 'personal', 'login']) {
    const script = document.createElement('script');
    script.src = `${name}.js`;
    // The shell needs the settings, which stand in the first three: the scripts run in this order.
    script.async = false;
    document.head.append(script);
  }
}

/** The browser takes some 15 ms to open the fonts of a screen: it can do so while the script is on its way. */
function openFonts() {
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
}

if (showDrawn(document.getElementById('home')!)) {
  // Not before the list is on the screen: the scripts would keep the processor from drawing it.
  new PerformanceObserver(startShell).observe({ type: 'paint', buffered: true });
  // A hidden window paints nothing.
  setTimeout(startShell, 200);
} else {
  startShell();
  openFonts();
}

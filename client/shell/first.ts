/** The app's first script: shows the stored account list, then loads the shell's large script. */
import { showStoredList } from './drawn.ts';

let isStarted = false;
function startShell() {
  if (isStarted) return;
  isStarted = true;
  for (const name of ['config', 'properties', 'personal', 'login']) {
    const script = document.createElement('script');
    script.src = `${name}.js`;
    // Makes the scripts run in this order: "login", the shell, needs the settings of the first three.
    script.async = false;
    document.head.append(script);
  }
}

/** Draws a hidden text in each font: opening the fonts takes some 15 ms, which pass while the scripts load. */
function openFonts() {
  const sample = document.createElement('div');
  sample.style.cssText = 'position:absolute;visibility:hidden';
  for (const type of ['heading', 'title', 'body', 'label', 'note']) {
    const line = sample.appendChild(document.createElement('p'));
    line.style.font = `var(--type-${type})`;
    line.textContent = 'a';
  }
  document.body.append(sample);
  // Reading a size makes the browser lay the text out now.
  void sample.offsetHeight;
  sample.remove();
}

if (showStoredList(document.getElementById('home')!)) {
  // The shell starts only after the list was painted, because the shell's scripts would delay the painting.
  new PerformanceObserver(startShell).observe({ type: 'paint', buffered: true });
  // A hidden window never paints, so there a timer starts the shell.
  setTimeout(startShell, 200);
} else {
  startShell();
  // Drawing a stored list opens the fonts. Without a list this has to be done here.
  openFonts();
}

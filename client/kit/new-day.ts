/** A page that stays open overnight: whoever takes up the phone in the morning finds that day's. */
import { schoolDay } from './dates.ts';

/** Runs what brings a page up to date as soon as somebody sees it on another day. */
export function onNewDay(renew: () => unknown) {
  let day = schoolDay();
  function look() {
    if (document.hidden || day === schoolDay()) return;
    day = schoolDay();
    void renew();
  }
  document.addEventListener('visibilitychange', look);
  setInterval(look, 60_000);
}

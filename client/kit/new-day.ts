/** For pages that stay open overnight: in the morning they show the new day. */
import { schoolDay } from './dates.ts';

/** Calls `renew` as soon as somebody sees the page on another day. */
export function onNewDay(renew: () => unknown) {
  let day = schoolDay();
  function checkDay() {
    if (document.hidden || day === schoolDay()) return;
    day = schoolDay();
    void renew();
  }
  document.addEventListener('visibilitychange', checkDay);
  // The day can also change when a reply of the server shows that the phone's clock is wrong.
  setInterval(checkDay, 10_000);
}

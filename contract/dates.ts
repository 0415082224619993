/** Days are texts "YYYY-MM-DD" wherever they are kept, sent and compared. */

/** Whether a text names a day of the calendar. */
export const isDay = (text: string) =>
  /^\d{4}-\d\d-\d\d$/.test(text) && new Date(`${text}T00:00Z`).toJSON()?.slice(0, 10) === text;

/** Days are texts "YYYY-MM-DD" wherever they are kept, sent and compared. */

/** Whether a text names a day that people mean: who types the year 26 into a calendar field gets 0026. */
export const isDay = (text: string) =>
  /^(19|20|21)\d\d-\d\d-\d\d$/.test(text) && new Date(`${text}T00:00Z`).toJSON()?.slice(0, 10) === text;

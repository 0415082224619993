/** In place of the filter for styles that the one for markup brings: no text may have any. */
export class FilterCSS {
  process = () => '';
}
export const getDefaultWhiteList = () => ({});

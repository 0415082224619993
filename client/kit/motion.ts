/** Some people get sick of things that move, and have told their device so. */
const calm = matchMedia('(prefers-reduced-motion: reduce)');
export const prefersLessMotion = () => calm.matches;
/** How a page scrolls when no finger moves it. */
export const scrollBehavior = (): ScrollBehavior => (prefersLessMotion() ? 'instant' : 'smooth');

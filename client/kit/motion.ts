/** The device's setting for people who feel sick when things move on the screen. */
const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');
export const prefersLessMotion = () => reducedMotion.matches;
/** How the page scrolls when the app scrolls it, and not the person. */
export const scrollBehavior = (): ScrollBehavior => (prefersLessMotion() ? 'instant' : 'smooth');

/** Some people get sick of things that move, and have told their device so. */
const calm = matchMedia('(prefers-reduced-motion: reduce)');
export const isCalm = () => calm.matches;
/** How to scroll by oneself. */
export const gliding = (): ScrollBehavior => (isCalm() ? 'instant' : 'smooth');

/** Easing of animations in scripts, the same as `--settle` in the styles. */
export const settle = 'cubic-bezier(0.2, 0.8, 0.2, 1)'

export const prefersReducedMotion = () => window.matchMedia('(prefers-reduced-motion: reduce)').matches

/**
 * Takes no arguments, does nothing when called and returns undefined.
 */
export const openGuide = () => {}

/** The system can't start as it is, and this says what to do about it. */
export class Advice extends Error {}

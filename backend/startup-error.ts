/** Thrown when the system can't start. The message tells the operator what to do about it. */
export class StartupError extends Error {}

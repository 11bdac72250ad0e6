/** What pages, server functions and the sign-in service ask of a password. */
export const SHORTEST_PASSWORD = 6

export const isTooShort = (password: string): boolean => password.length < SHORTEST_PASSWORD

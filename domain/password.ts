/** The password rule shared by the pages, the server functions and the sign-in service. */
export const SHORTEST_PASSWORD = 6

export const isTooShort = (password: string): boolean => password.length < SHORTEST_PASSWORD

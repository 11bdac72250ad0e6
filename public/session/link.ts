/** Sign-in links, on every page that they can lead to. The client library exchanges the link for a session. */

const hasLink = (): boolean => !!globalThis.location?.hash.includes('sb-link=')

// A link opened in this tab changes only the part of the address after "#", which doesn't reload the page.
globalThis.window?.addEventListener('hashchange', () => hasLink() && location.reload())

/** Stands for a link that another page has found to be spent. */
const SPENT = '#spent-link'

export const cameByLink: boolean = hasLink() || globalThis.location?.hash === SPENT

/**
 * Returns what to tell people who came by a link and aren't signed in. If the server could not be asked, the link is still
 * in the address.
 */
export const linkProblem = (): string =>
  hasLink()
    ? 'אין חיבור לאינטרנט. רענן את הדף כדי להיכנס עם הקישור.'
    : 'הקישור כבר נוצל או שפג תוקפו. אפשר לשלוח קישור חדש.'

/** Where people sign in. After a failed link, the page says why. */
export const signInPage = (): string => `/login/${!cameByLink ? '' : hasLink() ? location.hash : SPENT}`

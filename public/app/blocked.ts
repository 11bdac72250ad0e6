/** Pages for sign-up, purchases and the shop. The phone app doesn't have them, and must not link to them. */
export const blocked = [
  'checkout',
  'coach-signup',
  'webinar',
  'coach-demo',
  'intake',
  'peptides',
  'peptides-terms',
  'join',
  'shop',
]

/** Returns whether a link leads to one of these pages, in any form: `/join/`, `join.html`, `/join/index.html?ref=1`. */
export function isBlocked(target: string): boolean {
  const path = target.replace(/[?#].*/s, '').replace(/(\/|(\/index)?\.html)$/, '')
  return blocked.includes(path.slice(path.lastIndexOf('/') + 1))
}

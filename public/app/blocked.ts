/** Pages of sign-up, purchase and shop. They live on the web site only: the phone app leads nobody there. */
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

/** Is this link's target one of them, however it is written: `/join/`, `join.html`, `/join/index.html?ref=1`? */
export function isBlocked(target: string): boolean {
  const path = target.replace(/[?#].*/s, '').replace(/(\/|(\/index)?\.html)$/, '')
  return blocked.includes(path.slice(path.lastIndexOf('/') + 1))
}

/** Highlights the sidebar's link to the section that is being read. */

/** Pixels that a jump leaves above a section, for the top bar. */
const ROOM = 80
/** A section counts as being read once its top is less than this many pixels below the bar. */
const READ = 100

const ways = [...document.querySelectorAll<HTMLAnchorElement>('.guide-ways a')].map((link) => ({
  link,
  section: document.getElementById(link.hash.slice(1)),
}))

/** Of the sections that have begun, highlights the lowest one. The sidebar's order differs from the page's. */
function follow(): void {
  let lowest = Number.NEGATIVE_INFINITY
  let now = ways[0]
  for (const way of ways) {
    const top = way.section ? way.section.getBoundingClientRect().top - ROOM : Number.POSITIVE_INFINITY
    if (top > READ || top <= lowest) continue
    lowest = top
    now = way
  }
  for (const { link } of ways) {
    if (link === now?.link) link.setAttribute('aria-current', 'true')
    else link.removeAttribute('aria-current')
  }
}

addEventListener('scroll', follow, { passive: true })
follow()

/** The way to the section that is being read is lit. */

/** A jump leaves so much room above a section, for the bar. */
const ROOM = 80
/** So far below the window's edge one reads. */
const READ = 100

const ways = [...document.querySelectorAll<HTMLAnchorElement>('.guide-ways a')].map((link) => ({
  link,
  section: document.getElementById(link.hash.slice(1)),
}))

/** Of the sections that have begun, the lowest on the page: their order there is not that of the ways. */
function follow(): void {
  let place = Number.NEGATIVE_INFINITY
  let now = ways[0]
  for (const way of ways) {
    const top = way.section ? way.section.getBoundingClientRect().top - ROOM : Number.POSITIVE_INFINITY
    if (top > READ || top <= place) continue
    place = top
    now = way
  }
  for (const { link } of ways) {
    if (link === now?.link) link.setAttribute('aria-current', 'true')
    else link.removeAttribute('aria-current')
  }
}

addEventListener('scroll', follow, { passive: true })
follow()

/** Highlights the sidebar's link to the section that is being read. */

/** Pixels that a jump leaves above a section, for the top bar. */
const TOP_BAR = 80
/** A section counts as being read once its top is less than this many pixels below the bar. */
const BEGUN = 100

const links = [...document.querySelectorAll<HTMLAnchorElement>('.drawer a')].map((link) => ({
  link,
  section: document.getElementById(link.hash.slice(1)),
}))

/**
 * Highlights the lowest section on the page that has begun. Compares positions, because the sidebar's order differs from
 * the page's.
 */
function highlightCurrent(): void {
  let lowest = Number.NEGATIVE_INFINITY
  let now = links[0]
  for (const item of links) {
    const top = item.section ? item.section.getBoundingClientRect().top - TOP_BAR : Number.POSITIVE_INFINITY
    if (top > BEGUN || top <= lowest) continue
    lowest = top
    now = item
  }
  for (const { link } of links) {
    if (link === now?.link) link.setAttribute('aria-current', 'true')
    else link.removeAttribute('aria-current')
  }
}

addEventListener('scroll', highlightCurrent, { passive: true })
highlightCurrent()

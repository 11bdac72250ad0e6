/**
 * A page that was saved and opened from the device can't sign anybody in: it moves to the same page on the
 * live site. Runs first in the page's head, right after the settings.
 */
const { siteUrl } = JSON.parse(document.getElementById('settings')?.textContent || '{}') as {
  siteUrl?: string
}
if (location.protocol === 'file:' && siteUrl) {
  location.replace(`${siteUrl}/${document.currentScript?.dataset.page}/${location.search}`)
}

export {}

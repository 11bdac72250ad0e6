/**
 * Redirects a page that was saved and opened as a file to the same page on the live site, because nobody can sign in
 * from a file. Runs first in the page's head, right after the settings.
 */
const { siteUrl } = JSON.parse(document.getElementById('settings')?.textContent || '{}') as {
  siteUrl?: string
}
if (location.protocol === 'file:' && siteUrl) {
  location.replace(`${siteUrl}/${document.currentScript?.dataset.page}/${location.search}`)
}

export {}

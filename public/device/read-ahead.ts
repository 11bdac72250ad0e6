/**
 * Fetches the files of the page that comes next, so that it opens at once. Ignores errors: that page will report them.
 */
export async function readAhead(page: string): Promise<void> {
  try {
    const markup = await (await fetch(page)).text()
    await Promise.all([...new Set(markup.match(/\/assets\/[^"]+/g))].map((file) => fetch(file)))
  } catch {
    // No connection, or none yet.
  }
}

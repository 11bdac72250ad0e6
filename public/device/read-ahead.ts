/** Brings the files of the page that comes next, so that it stands there at once. What fails, that page will tell. */
export async function readAhead(page: string): Promise<void> {
  try {
    const markup = await (await fetch(page)).text()
    await Promise.all([...new Set(markup.match(/\/assets\/[^"]+/g))].map((file) => fetch(file)))
  } catch {
    // No connection, or none yet.
  }
}

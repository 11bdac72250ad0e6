/**
 * Keeps the scripts and styles of recent builds in the data folder, which all server processes share. During an
 * upgrade, a page from one process may request its files from another. And a page opened before the upgrade still
 * loads its lazy scripts. File names contain a content hash, so builds never overwrite each other's files.
 */
import { copyFile, mkdir, readdir, rename, rm, stat, utimes } from 'node:fs/promises'
import { join } from 'node:path'

const DAY = 24 * 60 * 60 * 1000
const KEPT_FOR = 30 * DAY

const sharedFolder = (dataDir: string) => join(dataDir, 'assets')

/** Returns the path where another build's file would be, or null if the address can't be one. */
export const sharedAsset = (dataDir: string, address: string): string | null => {
  const [, name] = /^\/assets\/(\w[\w.-]*)$/.exec(address) ?? []
  return name ? join(sharedFolder(dataDir), name) : null
}

/**
 * Adds this build's files, and deletes files that no server has used for a month. As long as this process runs, it
 * refreshes their timestamps every day.
 */
export async function shareAssets(dataDir: string, pages: string): Promise<void> {
  const shared = sharedFolder(dataDir)
  await mkdir(shared, { recursive: true })
  const names = await readdir(join(pages, 'assets'))
  for (const name of names) {
    const draft = join(shared, `.${name}.${process.pid}`) // another process may be reading the file
    await copyFile(join(pages, 'assets', name), draft)
    await rename(draft, join(shared, name))
  }
  const refresh = () =>
    Promise.all(names.map((name) => utimes(join(shared, name), new Date(), new Date()).catch(() => {})))
  await refresh()
  setInterval(refresh, DAY).unref()
  for (const name of await readdir(shared)) {
    const path = join(shared, name)
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Date.now() }))
    if (mtimeMs < Date.now() - KEPT_FOR) await rm(path, { force: true })
  }
}

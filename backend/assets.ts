/**
 * Keeps the scripts and styles of recent builds in the data folder, which all server processes share. During an
 * upgrade, a page from one process may request its files from another. And a page opened before the upgrade still
 * loads its lazy scripts. File names contain a content hash, so builds never overwrite each other's files.
 */
import { copyFile, mkdir, readdir, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'

const KEPT_FOR = 30 * 24 * 60 * 60 * 1000

const sharedFolder = (dataDir: string) => join(dataDir, 'assets')

/** Returns the path where another build's file would be, or null if the address can't be one. */
export const sharedAsset = (dataDir: string, address: string): string | null => {
  const [, name] = /^\/assets\/(\w[\w.-]*)$/.exec(address) ?? []
  return name ? join(sharedFolder(dataDir), name) : null
}

/** Adds this build's files or refreshes their timestamps, and deletes files not served for a month. */
export async function shareAssets(dataDir: string, pages: string): Promise<void> {
  const shared = sharedFolder(dataDir)
  await mkdir(shared, { recursive: true })
  for (const name of await readdir(join(pages, 'assets'))) {
    const draft = join(shared, `.${name}.${process.pid}`) // another process may be reading the file
    await copyFile(join(pages, 'assets', name), draft)
    await rename(draft, join(shared, name))
  }
  for (const name of await readdir(shared)) {
    const path = join(shared, name)
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Date.now() }))
    if (mtimeMs < Date.now() - KEPT_FOR) await rm(path, { force: true })
  }
}

/**
 * Scripts and styles of every build that was served lately, in the data folder that all processes share. While an
 * upgrade goes from one process to the next, pages of one ask the other for their files; and a page that has been
 * open since before it asks for what it loads late. Their names carry a hash, so no file takes another's place.
 */
import { copyFile, mkdir, readdir, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'

const KEPT_FOR = 30 * 24 * 60 * 60 * 1000

const sharedFolder = (dataDir: string) => join(dataDir, 'assets')

/** Where another build's file would lie; null for whatever can't be one. */
export const sharedAsset = (dataDir: string, address: string): string | null => {
  const [, name] = /^\/assets\/(\w[\w.-]*)$/.exec(address) ?? []
  return name ? join(sharedFolder(dataDir), name) : null
}

/** Adds this build's files, or renews their time, and clears those that nobody has served for a month. */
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

/** Builds and compresses the pages, if any of their sources is newer than the last build. */
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { compressed, isPlain } from '../backend/pages.ts'

const sources = ['public', 'domain', 'migrations', 'backend/client', 'vite.config.ts', 'package-lock.json']

export async function buildPages(folder = 'dist'): Promise<void> {
  const mode = process.env.NODE_ENV === 'production' ? 'production' : 'development'
  if (isFresh(folder, mode)) return
  const { build } = await import('vite')
  // Builds into a separate folder, because another server may be starting and must not read half a build.
  const draft = resolve(`${folder}-${process.pid}`)
  await build({ mode, build: { outDir: draft, emptyOutDir: true }, logLevel: 'warn' })
  await pack(draft)
  writeFileSync(join(draft, MARKER), mode)
  if (!isFresh(folder, mode)) replace(folder, draft, mode)
  rmSync(draft, { recursive: true, force: true })
}

/** Replaces the old build. Another process may be doing the same, so an error doesn't matter if its build is there. */
function replace(folder: string, draft: string, mode: string) {
  const old = `${draft}-old`
  try {
    if (existsSync(folder)) renameSync(folder, old)
    renameSync(draft, folder)
  } catch (error) {
    if (!isFresh(folder, mode)) throw error
  }
  rmSync(old, { recursive: true, force: true })
}

/** Compresses the built files as strongly as is practical. Pages are compressed later, once they have their settings. */
async function pack(folder: string) {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
  await Promise.all(
    files.filter(isPlain).map(async (name) => {
      const path = join(folder, name)
      const { brotli, gzip } = await compressed(readFileSync(path), 10)
      await Promise.all([writeFile(`${path}.br`, brotli), writeFile(`${path}.gz`, gzip)])
    }),
  )
}

/** The file that records the build's mode. A development build has an extra page that shows the design. */
const MARKER = '.built'

function isFresh(folder: string, mode: string): boolean {
  const marker = join(folder, MARKER)
  if (!existsSync(marker) || readFileSync(marker, 'utf8') !== mode) return false
  return statSync(marker).mtimeMs > Math.max(...sources.map(newest))
}

function newest(path: string): number {
  const stats = statSync(path)
  if (!stats.isDirectory()) return stats.mtimeMs
  return Math.max(stats.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))))
}

/** Builds the pages when something they are made of is newer than the last build. */
import { existsSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

const sources = ['public', 'domain', 'backend/client', 'vite.config.ts', 'package-lock.json']

export async function buildPages(folder = 'dist'): Promise<void> {
  const marker = join(folder, '.built')
  if (existsSync(marker) && statSync(marker).mtimeMs > Math.max(...sources.map(newest))) return
  const { build } = await import('vite')
  const mode = process.env.NODE_ENV === 'production' ? 'production' : 'development'
  await build({ mode, build: { outDir: resolve(folder), emptyOutDir: true }, logLevel: 'warn' })
  writeFileSync(marker, '')
}

function newest(path: string): number {
  const entry = statSync(path)
  if (!entry.isDirectory()) return entry.mtimeMs
  return Math.max(entry.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))))
}

/**
 * `SITE_URL=https://… npm run build:app [folder]`: the pages as the phone app packs them. Each carries the guard
 * and the settings of its server, whose PUBLISHABLE_KEY or data folder this must be run with; the pages that live
 * on the web site only are a notice.
 */
import { cpSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { build } from 'vite'
import { pageSettings, withSettings } from '../backend/pages.ts'
import { readSettings } from '../backend/settings.ts'
import { blocked } from '../public/app/blocked.ts'
import { earlyScript } from './in-page.ts'

const folder = resolve(process.argv[2] ?? 'dist-app')
const app = resolve('public/app')
const settings = readSettings()
if (!process.env.SITE_URL) {
  console.warn(`SITE_URL is not set: this app looks for its server at ${settings.siteUrl}`)
}

await build({
  logLevel: 'warn',
  build: {
    outDir: folder,
    emptyOutDir: true,
    rolldownOptions: { input: { notice: join(app, 'notice.html') } },
  },
})
for (const name of blocked) {
  mkdirSync(join(folder, name), { recursive: true })
  cpSync(join(folder, 'app/notice.html'), join(folder, name, 'index.html'))
}
rmSync(join(folder, 'app'), { recursive: true })

const guard = `<style data-zv-compliance="1">[data-credit-shop] { display: none !important }</style>
<script data-zv-compliance="1">${await earlyScript(join(app, 'guard.ts'))}</script>
</head>`
for (const file of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
  if (!file.endsWith('.html')) continue
  const path = join(folder, file)
  const carried = { ...pageSettings(settings), backendUrl: settings.siteUrl }
  const page = withSettings(readFileSync(path, 'utf8'), carried, settings.links)
  const guarded = page.replace('</head>', () => guard)
  writeFileSync(path, guarded)
}
console.log(`The app's pages are in ${folder}`)

/**
 * `npm run build:app [folder]`: builds the pages for the phone app. Each contains `guard.ts`, a content policy and its
 * server's settings, so run this with the server's full environment. Pages that exist only on the website are replaced
 * by a notice.
 */
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { build } from 'vite'
import { contentPolicy, inHead, pageSettings, withSettings } from '../backend/pages.ts'
import { readSettings, type Settings } from '../backend/settings.ts'
import { settingsWarnings } from '../backend/warnings.ts'
import { blocked } from '../public/app/blocked.ts'
import { earlyScript } from './in-page.ts'

const folder = resolve(process.argv[2] ?? 'dist-app')
const app = resolve('public/app')
const settings = settingsOfServer()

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
  const policy = contentPolicy(guarded, settings.siteUrl)
  writeFileSync(path, inHead(guarded, `<meta http-equiv="Content-Security-Policy" content="${policy}">`))
}
const { siteUrl, adminEmail, supportPhone } = settings
console.log(`The app's pages are in ${folder}
Their server is ${siteUrl}, its owner ${adminEmail}, people write for help to ${supportPhone || 'nobody'}`)

/** Returns the server's settings. Exits if they are incomplete, or the app would get example settings or a new key. */
function settingsOfServer(): Settings {
  const { env } = process
  const problems: string[] = []
  if (!env.NODE_ENV) problems.push('NODE_ENV is not set: production, or development for a trial copy')
  const secrets = resolve(env.DATA_DIR || '.data', 'secrets.json')
  if (!env.PUBLISHABLE_KEY && !existsSync(secrets))
    problems.push(`PUBLISHABLE_KEY is not set, and ${secrets} does not exist`)
  if (!problems.length) {
    // The app doesn't need the server's secrets. These placeholders keep `readSettings` from reading or creating any.
    const settings = readSettings(
      env.PUBLISHABLE_KEY ? { ...env, ADMIN_DB_KEY: '-', TOKEN_SECRET: '-' } : env,
    )
    problems.push(...settingsWarnings(settings).filter((warning) => /^(SITE_URL|ADMIN_EMAIL)/.test(warning)))
    if (!problems.length) return settings
  }
  console.error(`The app contains its server's settings. Build it with the server's environment:
  ${problems.join('\n  ')}`)
  process.exit(1)
}

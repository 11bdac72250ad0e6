/**
 * Serves the built pages from memory, compressed. Each page gets this server's settings and a content security
 * policy that blocks foreign and injected scripts.
 */
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { extname, join, relative } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import { Hono } from 'hono'
import { escapeHtml } from '../domain/escape-html.ts'
import type { PageSettings } from '../public/settings.ts'
import { sharedAsset } from './assets.ts'
import { publicHalf } from './outside/web-push.ts'
import { partToSend } from './ranges.ts'
import type { Settings } from './settings.ts'

interface Page {
  body: Uint8Array<ArrayBuffer>
  brotli?: Uint8Array<ArrayBuffer>
  gzip?: Uint8Array<ArrayBuffer>
  headers: Record<string, string>
}

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.mp4': 'video/mp4',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
}
/** Compressed copies that the build puts next to the original file. */
const packed = /\.(br|gz)$/

export async function pageRoutes(settings: Settings, folder: string): Promise<Hono> {
  const pages = await readPages(settings, folder)
  const app = new Hono()
  app.get('*', async (c) => {
    const { pathname, search } = new URL(c.req.url)
    const known = pages.get(pathname) ?? (await pageOfAnotherBuild(pathname))
    if (!known && pages.has(`${pathname}/`)) return c.redirect(`${pathname}/${search}`, 308)
    const page = known ?? pages.get('/not-found/')
    if (!page) return c.text('הדף לא נמצא', 404) // tests build only some pages
    if (!known) return c.body(page.body, 404, page.headers)
    if (page.headers['content-type'] === types['.mp4']) return videoAnswer(page, c.req.raw)
    if (c.req.header('if-none-match') === page.headers.etag) return c.body(null, 304, page.headers)
    const accepts = c.req.header('accept-encoding') ?? ''
    if (page.brotli && /\bbr\b/.test(accepts)) {
      return c.body(page.brotli, 200, { ...page.headers, 'content-encoding': 'br' })
    }
    if (page.gzip && /\bgzip\b/.test(accepts)) {
      return c.body(page.gzip, 200, { ...page.headers, 'content-encoding': 'gzip' })
    }
    return c.body(page.body, 200, page.headers)
  })
  return app

  async function pageOfAnotherBuild(address: string): Promise<Page | undefined> {
    const path = sharedAsset(settings.dataDir, address)
    if (!path || !existsSync(path)) return
    const page = await readPage(settings, address, path)
    pages.set(address, page)
    return page
  }
}

function videoAnswer({ body, headers: given }: Page, request: Request): Response {
  const headers = new Headers(given)
  const part = partToSend(request, headers, given.etag!, body.length)
  const sent = 'start' in part ? body.subarray(part.start, part.end + 1) : null
  return new Response(sent, { status: part.status, headers })
}

async function readPages(settings: Settings, folder: string): Promise<Map<string, Page>> {
  const files = await readdir(folder, { recursive: true, withFileTypes: true })
  const pages = new Map<string, Page>()
  await Promise.all(
    files
      .filter((file) => file.isFile() && !packed.test(file.name))
      .map(async (file) => {
        const path = join(file.parentPath, file.name)
        const address = `/${relative(folder, path)}`.replace(/(^|\/)index\.html$/, '$1')
        pages.set(address, await (extname(path) === '.html' ? readPage : readOnce)(settings, address, path))
      }),
  )
  return pages
}

/** Files that don't depend on the settings, by path. Cached, because end-to-end tests start hundreds of servers. */
const readFiles = new Map<string, Promise<Page>>()

function readOnce(settings: Settings, address: string, path: string): Promise<Page> {
  const page = readFiles.get(path) ?? readPage(settings, address, path)
  readFiles.set(path, page)
  return page
}

async function readPage(settings: Settings, address: string, path: string): Promise<Page> {
  const kind = extname(path)
  let body = new Uint8Array(await readFile(path))
  const headers: Record<string, string> = {
    'content-type': types[kind] ?? 'application/octet-stream',
    'x-content-type-options': 'nosniff',
    vary: 'accept-encoding',
    'cache-control': cachingOf(address),
  }
  if (kind === '.html') {
    const page = pageFor(settings, new TextDecoder().decode(body))
    body = new TextEncoder().encode(page.text)
    Object.assign(headers, page.headers)
  }
  headers.etag = `"${createHash('sha256').update(body).digest('base64url').slice(0, 22)}"`
  if (kind !== '.html' && !isPlain(path)) return { body, headers }
  return { body, headers, ...((await packedBeside(path)) ?? (await compressed(body, 6))) }
}

function cachingOf(address: string): string {
  if (address.startsWith('/assets/')) return 'public, max-age=31536000, immutable' // with a content hash in their names
  // Lists show dozens of these pictures. One that was drawn again may appear a day later.
  if (/^\/(videos|thumbs)\//.test(address)) return 'public, max-age=86400'
  return 'no-cache' // browsers ask each time whether there is a newer one
}

/** Returns a built page as it is served: with this server's settings, and a policy that allows its inline scripts. */
export function pageFor(settings: Settings, html: string) {
  const text = withSettings(html, pageSettings(settings), settings.links)
  const headers = {
    'content-security-policy': `${contentPolicy(text)}; frame-ancestors 'self'`,
    'referrer-policy': 'strict-origin-when-cross-origin',
  }
  return { text, headers }
}

/** Whether the build can compress this file. It can't compress pages: each server first inserts its settings. */
export const isPlain = (path: string) => /\.(js|css|json|webmanifest|txt|svg|ico)$/.test(path)

async function packedBeside(path: string) {
  if (!existsSync(`${path}.br`) || !existsSync(`${path}.gz`)) return null
  const [brotli, small] = await Promise.all([readFile(`${path}.br`), readFile(`${path}.gz`)])
  return { brotli: new Uint8Array(brotli), gzip: new Uint8Array(small) }
}

export async function compressed(body: Uint8Array, quality: number) {
  const [brotli, small] = await Promise.all([
    promisify(brotliCompress)(body, { params: { [constants.BROTLI_PARAM_QUALITY]: quality } }),
    promisify(gzip)(body),
  ])
  return { brotli: new Uint8Array(brotli), gzip: new Uint8Array(small) }
}

export const pageSettings = (settings: Settings): PageSettings => ({
  backendUrl: '',
  key: settings.publishableKey,
  adminEmail: settings.adminEmail,
  supportPhone: settings.supportPhone,
  supportPage: settings.supportPage,
  zvTag: settings.zvTag,
  siteUrl: settings.siteUrl,
  homePage: settings.homePage,
  shopBot: settings.shop.bot,
  pushAppId: settings.outside.pushAppId,
  webPushKey: publicHalf(settings.outside.webPushKey),
})

/**
 * Inserts the settings into a page, where `public/settings.ts` reads them before the first render. Also fills in
 * settings that the HTML names, such as `{{siteUrl}}`, and removes links whose setting is empty.
 */
export function withSettings(html: string, settings: PageSettings, links: Settings['links']): string {
  const record = JSON.stringify(settings).replaceAll('<', '\\u003c')
  const valued = (name: string) => String(settings[name as keyof PageSettings] ?? links[name] ?? '')
  const linked = html.replace(/<a\b[^>]*\{\{(\w+)\}\}[^>]*>[\s\S]*?<\/a>/g, (link, name) =>
    valued(name) ? link : '',
  )
  const named = linked.replace(/\{\{(\w+)\}\}/g, (_mark, name) => escapeHtml(valued(name)))
  return inHead(named, `<script type="application/json" id="settings">${record}</script>`)
}

/** Inserts a tag at the start of the head, after the charset: browsers look for that in the first 1024 bytes only. */
export const inHead = (html: string, tag: string): string =>
  html.replace(/<head>(\s*<meta charset="utf-8">)?/i, (start) => start + tag)

/**
 * Allows only the site's own scripts and the inline scripts that the page was built with. Images and videos may come
 * from anywhere. `backend` is the backend's address, for pages served from another origin.
 */
export function contentPolicy(html: string, backend = ''): string {
  const own = `'self' ${backend}`.trim()
  const inline = [
    ...html.matchAll(/<script(?![^>]*\b(?:src|type="application\/json"))[^>]*>([\s\S]*?)<\/script>/gi),
  ]
  const hashes = inline.map(([, code]) => `'sha256-${createHash('sha256').update(code!).digest('base64')}'`)
  return [
    "default-src 'self'",
    ["script-src 'self'", ...hashes].join(' '),
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    `img-src ${own} data: blob: https:`,
    `media-src ${own} data: blob: https:`,
    `frame-src ${own} https:`,
    `connect-src ${own}`,
    "manifest-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'self'",
  ].join('; ')
}

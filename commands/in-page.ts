/**
 * Vite plugins that build code and text into a page's HTML.
 * `<script early src="./brand.ts"></script>` is compiled and inlined, so that it runs before the first paint. A module
 * would run after it.
 * `<!-- made by ./terms.ts -->` is replaced by that module's default export, a text generated from shared rules.
 * The head gets the tags that all pages share.
 */
import { dirname, join, relative } from 'node:path'
import { build, type InlineConfig, type Plugin, type Rolldown } from 'vite'

export const earlyScripts = (root: string): Plugin =>
  inPage(
    root,
    'early-scripts',
    /<script early src="([^"]+)"([^>]*)>/g,
    async (file, rest) => `<script${rest}>${await earlyScript(file)}`,
  )

export const madeTexts = (root: string): Plugin =>
  inPage(root, 'made-texts', /<!-- made by (\S+) -->/g, async (file) => {
    const code = await built({ ssr: file, rolldownOptions: { output: { format: 'es' } } })
    return (await import(`data:text/javascript;base64,${Buffer.from(code).toString('base64')}`)).default
  })

/**
 * Adds the tags that all pages share to a page's head, except those that the page has itself. A page with a description
 * also gets the tags for the preview that chats show of a link.
 */
export const sharedHead = (root: string): Plugin => ({
  name: 'shared-head',
  transformIndexHtml: {
    order: 'pre',
    handler(html, { filename }) {
      const description = /<meta name="description" (.*)>/.exec(html)?.[1]
      const address = join('/', relative(root, dirname(filename)), '/')
      const tags = [
        '<meta charset="utf-8">',
        '<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover, interactive-widget=resizes-content">',
        '<meta name="theme-color" content="#0a0a0a">',
        '<link rel="icon" href="/icons/favicon.svg">',
      ]
      const preview = [
        `<meta property="og:title" content="${/<title>(.*)<\/title>/.exec(html)?.[1]}">`,
        `<meta property="og:description" ${description}>`,
        `<meta property="og:url" content="{{siteUrl}}${address}">`,
        '<meta property="og:image" content="{{siteUrl}}/icons/icon-512.png">',
      ]
      const own = (tag: string) => html.includes(tag.split(/" |>/)[0]!)
      const added = [...tags, ...(description ? preview : [])].filter((tag) => !own(tag))
      return html.replace('<head>', `<head>\n    ${added.join('\n    ')}`)
    },
  },
})

/** Replaces each mark in a page with what `make` returns for the file that the mark names. */
function inPage(
  root: string,
  name: string,
  mark: RegExp,
  make: (file: string, rest?: string) => Promise<string>,
): Plugin {
  return {
    name,
    transformIndexHtml: {
      order: 'pre',
      async handler(html, { filename }) {
        const made = await Promise.all(
          [...html.matchAll(mark)].map(([, source, rest]) =>
            make(join(source!.startsWith('/') ? root : dirname(filename), source!), rest),
          ),
        )
        return html.replace(mark, () => made.shift()!)
      },
    },
  }
}

/** Bundles a script with its imports, and escapes it for use inside a `<script>` tag. */
export const earlyScript = async (file: string): Promise<string> =>
  (await built({ rolldownOptions: { input: file, output: { format: 'iife' } } }))
    .trim()
    .replaceAll('</script', '<\\/script')

async function built(options: InlineConfig['build']): Promise<string> {
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    build: { ...options, write: false },
  })) as Rolldown.RolldownOutput
  return output[0].code
}

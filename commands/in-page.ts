/**
 * What stands in a page before any module runs.
 * `<script early src="./brand.ts"></script>` is built into the page itself, where it stands: a module would run only once
 * the page has been painted.
 * `<!-- made by ./terms.ts -->` gives way to what that module exports as its default: a text made of rules that others share.
 */
import { dirname, join } from 'node:path'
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

/** Puts something made of a file in the place of each mark that names one. */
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

/** One script with all that it imports, ready to stand between tags. */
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

/**
 * Scripts that must run before the first frame: `<script early src="./brand.ts"></script>` is built into the
 * page itself, where it stands. A module would run only once the page has been painted.
 */
import { dirname, join } from 'node:path'
import { build, type Plugin, type Rolldown } from 'vite'

const EARLY = /<script early src="([^"]+)"/g

export function earlyScripts(root: string): Plugin {
  return {
    name: 'early-scripts',
    transformIndexHtml: {
      order: 'pre',
      async handler(html, { filename }) {
        const codes = new Map<string, string>()
        for (const [, source] of html.matchAll(EARLY)) {
          const folder = source!.startsWith('/') ? root : dirname(filename)
          codes.set(source!, await earlyScript(join(folder, source!)))
        }
        return html.replace(
          /<script early src="([^"]+)"([^>]*)>/g,
          (_tag, source, rest) => `<script${rest}>${codes.get(source)}`,
        )
      },
    },
  }
}

/** One script with all that it imports, ready to stand between tags. */
export async function earlyScript(file: string): Promise<string> {
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, rolldownOptions: { input: file, output: { format: 'iife' } } },
  })) as Rolldown.RolldownOutput
  return output[0].code.trim().replaceAll('</script', '<\\/script')
}

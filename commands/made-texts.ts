/**
 * Texts that stand in a page before any script runs, made of rules that others share: `<!-- made by ./terms.ts -->`
 * gives way to what that module exports as its default.
 */
import { dirname, join } from 'node:path'
import { build, type Plugin, type Rolldown } from 'vite'

const MADE = /<!-- made by (\S+) -->/g

export function madeTexts(root: string): Plugin {
  return {
    name: 'made-texts',
    transformIndexHtml: {
      order: 'pre',
      async handler(html, { filename }) {
        const texts = new Map<string, string>()
        for (const [, source] of html.matchAll(MADE)) {
          const folder = source!.startsWith('/') ? root : dirname(filename)
          texts.set(source!, await madeText(join(folder, source!)))
        }
        return html.replace(MADE, (_mark, source) => texts.get(source)!)
      },
    },
  }
}

async function madeText(file: string): Promise<string> {
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: file, write: false, rolldownOptions: { output: { format: 'es' } } },
  })) as Rolldown.RolldownOutput
  const code = Buffer.from(output[0].code).toString('base64')
  return (await import(`data:text/javascript;base64,${code}`)).default
}

/**
 * Builds the pages: every folder in `public/` with an index.html of its own is one. The page that shows the whole look,
 * `/ui/`, is built only in development (`vite build --mode development`).
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { defineConfig, type Plugin } from 'vite'
import { firstCode, firstFiles, firstQuestions } from './commands/first-code.ts'
import { earlyScripts, madeTexts, sharedHead } from './commands/in-page.ts'

const root = join(import.meta.dirname, 'public')

/** Folders whose files keep their names, because something outside the pages asks for them by name. */
const keptFolders = ['icons', 'data', 'videos', 'thumbs']
const keptFiles = /\.(webmanifest|txt)$|^sw\.js$/

export default defineConfig(({ mode }) => ({
  root,
  publicDir: false,
  plugins: [
    sharedHead(root),
    madeTexts(root),
    earlyScripts(root),
    keepNames(),
    firstQuestions(),
    preloadFont(),
  ],
  build: {
    outDir: join(import.meta.dirname, 'dist'),
    emptyOutDir: true,
    assetsInlineLimit: 0,
    reportCompressedSize: false,
    rolldownOptions: {
      input: { ...pages(mode === 'development'), ...firstFiles(pages(false)) },
      checks: { bundlerTimings: false },
      output: { codeSplitting: { groups: firstCode(pages(false)) } },
    },
  },
}))

/** All pages, or those that PAGES names: a test builds a few only. */
function pages(development: boolean): Record<string, string> {
  const only = process.env.PAGES?.split(',')
  const names = readdirSync(root, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && (development || entry.name !== 'ui'))
    .map(({ name }) => name)
    .filter((name) => !only || only.includes(name))
  const found = [...names, '.'].map((name) => [name === '.' ? 'entry' : name, join(root, name, 'index.html')])
  return Object.fromEntries(found.filter(([, path]) => existsSync(path!)))
}

function keepNames(): Plugin {
  return {
    name: 'keep-names',
    generateBundle() {
      const files = [
        ...readdirSync(root).filter((name) => keptFiles.test(name)),
        ...keptFolders.filter((folder) => existsSync(join(root, folder))).flatMap(filesOf),
      ]
      for (const fileName of files) {
        this.emitFile({ type: 'asset', fileName, source: readFileSync(join(root, fileName)) })
      }
    },
  }
}

const filesOf = (folder: string): string[] =>
  readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.(ts|md)$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name).slice(root.length + 1))

/**
 * The two font files that every page needs start loading with the page, not after its style sheet, but let its code go
 * first.
 */
function preloadFont(): Plugin {
  return {
    name: 'preload-font',
    transformIndexHtml: {
      order: 'post',
      handler: (_html, { bundle = {} }) =>
        Object.keys(bundle)
          .filter((file) => /^heebo-(hebrew|latin)-wght/.test(basename(file)))
          .map((file) => ({
            tag: 'link',
            attrs: {
              rel: 'preload',
              href: `/${file}`,
              as: 'font',
              type: 'font/woff2',
              crossorigin: '',
              fetchpriority: 'low',
            },
            injectTo: 'head',
          })),
    },
  }
}

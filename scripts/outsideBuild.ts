import { globSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import react from '@vitejs/plugin-react'
import { build, type Plugin, type Rolldown } from 'vite'

const root = join(import.meta.dirname, '..')
const suite = '/src/main.tsx'
const outside = '/src/outside.tsx'

/** Few pages draw diagrams or pack files, and what does so is shared by these alone. */
const isShared = (id: string) =>
  !/node_modules\/(@?mermaid|d3|cytoscape|dagre|langium|chevrotain|@chevrotain|vscode|roughjs|lodash|khroma|stylis|dayjs|cose|layout-base|internmap|delaunator|robust-predicates|katex|marked|es-toolkit|@upsetjs|@iconify|@braintree|elkjs|uuid|ts-dedent|fflate)/.test(
    id,
  )

const lists = globSync('src/apps/{*,*/*}/outside.ts', { cwd: root }).sort()

/** The pages by link, each with the files that its `load` names. */
const pages = lists.flatMap((file) =>
  readFileSync(join(root, file), 'utf8')
    .split(/\bpath: (?=')/)
    .slice(1)
    .map((text) => ({
      file,
      path: text.slice(1, text.indexOf("'", 1)),
      loads: Array.from(text.matchAll(/import\('([^']+)'\)/g), ([, name = '']) =>
        name.startsWith('#') ? join(root, 'src', name.slice(1)) : join(root, dirname(file), name),
      ),
    })),
)

/** As the page's router reads such a path. */
const patternOf = (path: string) => `^${path.replace(/:\w+/g, '[^/]+')}/?$`

/** What stands there when a phone loses its connection before the page's own code has arrived. */
const unloaded = `<main class="mx-auto flex min-h-dvh max-w-sm flex-col items-center justify-center px-6 py-12 text-center">
  <h1 class="text-balance font-semibold text-xl">This page could not be opened</h1>
  <p class="mt-2 text-pretty text-lg text-muted-foreground">Check your connection and try again.</p>
  <a href="" class="mt-6 inline-flex h-12 items-center rounded-xl bg-accent px-5 font-medium text-foreground text-lg">Try again</a>
</main>`

/** Leaves the pages of one list alone in the build: what documents need doesn't weigh on a portal. */
const onlyPagesOf = (file: string): Plugin => ({
  name: 'only-pages-of',
  load: (id) =>
    id === join(root, 'src/outsidePages.ts')
      ? `import pages from '/${file}'
         import { matchPath } from 'react-router'
         export const outsidePages = pages
         export const findOutsidePage = (path) => pages.find((page) => matchPath(page.path, path))`
      : undefined,
})

/**
 * Bundles the pages by link apart from the suite. In one bundle, all that both use falls into dozens of
 * tiny files, and a phone waits for each handful of them in turn. The document names what its address
 * needs, so that everything comes at once. Each app's pages are bundled by themselves.
 */
export function outsideBuild(define: Record<string, string>): Plugin {
  const built = new Map<string, Rolldown.OutputChunk[]>()
  const filesFor = (list: string, modules: string[]): Set<string> => {
    const chunks = built.get(list) ?? []
    const files = new Set<string>()
    const add = (chunk?: Rolldown.OutputChunk) => {
      if (!chunk || files.has(chunk.fileName)) return
      files.add(chunk.fileName)
      for (const name of chunk.imports) add(chunks.find(({ fileName }) => fileName === name))
    }
    for (const module of modules) add(chunks.find((chunk) => chunk.facadeModuleId === module))
    return files
  }

  return {
    name: 'outside-build',
    generateBundle: {
      order: 'pre',
      async handler(_, bundle) {
        for (const list of lists) {
          const result = (await build({
            root,
            configFile: false,
            logLevel: 'error',
            define,
            plugins: [onlyPagesOf(list), react()],
            build: {
              write: false,
              copyPublicDir: false,
              target: 'es2024',
              rolldownOptions: {
                input: join(root, outside),
                output: {
                  codeSplitting: {
                    groups: [{ name: 'outside', minShareCount: 2, test: isShared }],
                  },
                },
              },
            },
          })) as Rolldown.RolldownOutput
          built.set(
            list,
            result.output.filter((file) => file.type === 'chunk'),
          )
          for (const file of result.output) {
            if (file.fileName in bundle) continue
            const source = file.type === 'chunk' ? file.code : file.source
            this.emitFile({ type: 'asset', fileName: file.fileName, source })
          }
        }
      },
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { server, originalUrl = '' }) {
        if (server) {
          const isOutside = pages.some(({ path }) =>
            new RegExp(patternOf(path), 'i').test(originalUrl),
          )
          return isOutside ? html.replace(suite, outside) : html
        }
        const tags: string[] = []
        const rest = html.replace(
          /\s*<(script type="module"|link rel="modulepreload").*>/g,
          (tag) => {
            tags.push(tag.trim())
            return ''
          },
        )
        const choices = pages.map(({ file, path, loads }) => {
          const [entry, ...others] = filesFor(file, [join(root, outside), ...loads])
          return [
            patternOf(path),
            `<script type="module" crossorigin src="/${entry}"></script>`,
            ...others.map((file) => `<link rel="modulepreload" crossorigin href="/${file}">`),
          ]
        })
        // Written, not appended: such a script waits until the document is there.
        const choose = `document.write(${JSON.stringify([...choices, ['', ...tags]]).replaceAll(
          '</',
          '<\\/',
        )}
          .find(([path]) => RegExp(path, 'i').test(location.pathname)).slice(1).join(''))
        addEventListener('error', ({ target }) => {
          const root = document.getElementById('root')
          if (target.tagName !== 'SCRIPT' || root.firstChild) return
          root.innerHTML = ${JSON.stringify(unloaded).replaceAll('</', '<\\/')}
          addEventListener('online', () => location.reload())
        }, true)`
        return rest.replace('</title>', () => `</title>\n    <script>${choose}</script>`)
      },
    },
  }
}

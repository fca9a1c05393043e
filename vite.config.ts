import { readdirSync, readFileSync } from 'node:fs'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { iconPieces } from './scripts/iconPieces.ts'
import { outsideBuild } from './scripts/outsideBuild.ts'

const { version } = JSON.parse(readFileSync(new URL('./package.json', import.meta.url), 'utf8'))

/** Fonts, character maps and decoders that some PDFs need: their reader asks for them by name. */
function pdfParts(): Plugin {
  const source = new URL('./node_modules/pdfjs-dist/', import.meta.url)
  const { version: reader } = JSON.parse(readFileSync(new URL('package.json', source), 'utf8'))
  return {
    name: 'pdf-parts',
    apply: 'build',
    generateBundle() {
      for (const folder of ['cmaps', 'standard_fonts', 'wasm', 'iccs']) {
        for (const file of readdirSync(new URL(folder, source))) {
          if (/LICENSE|quickjs/.test(file)) continue
          this.emitFile({
            type: 'asset',
            fileName: `assets/pdf-${reader}/${folder}/${file}`,
            source: readFileSync(new URL(`${folder}/${file}`, source)),
          })
        }
      }
    },
  }
}

/** Letters of other continents for documents, in pieces that are asked for by name. */
function fontPieces(): Plugin {
  const fonts = new URL('./node_modules/@fontsource/', import.meta.url)
  const isPiece =
    /^noto-(?:emoji|sans-[a-z]+)-(?!latin|cyrillic|vietnamese)[a-z\d]+-400-normal\.woff$/
  return {
    name: 'font-pieces',
    generateBundle() {
      for (const font of readdirSync(fonts).filter((name) => name.startsWith('noto-'))) {
        const files = new URL(`${font}/files/`, fonts)
        for (const file of readdirSync(files).filter((name) => isPiece.test(name))) {
          const source = readFileSync(new URL(file, files))
          this.emitFile({ type: 'asset', fileName: `fonts/${file}`, source })
        }
      }
    },
    configureServer: ({ middlewares }) =>
      void middlewares.use('/fonts', (request, response) => {
        const [, file = '', font] =
          /^\/((noto-(?:emoji|sans-[a-z]+))-[\w-]+\.woff)$/.exec(request.url ?? '') ?? []
        response.end(font && readFileSync(new URL(`${font}/files/${file}`, fonts)))
      }),
  }
}

/** Which country a network address belongs to, for the functions of a backend that has only the built page. */
function countryTable(): Plugin {
  const file = new URL(
    './node_modules/@ip-location-db/geo-whois-asn-country-mmdb/geo-whois-asn-country.mmdb',
    import.meta.url,
  )
  return {
    name: 'country-table',
    apply: 'build',
    generateBundle() {
      this.emitFile({ type: 'asset', fileName: 'countries.mmdb', source: readFileSync(file) })
    },
  }
}

/**
 * What most screens share, in a few files. Left to itself, the bundler makes one of each small piece, and a screen waits
 * for two hundred of them, six at a time. Whatever the page starts with stands first, or it would wait for the others.
 */
const sharedFiles = [
  { name: 'start', tags: ['$initial' as const], priority: 4 },
  { name: 'icons', test: /lucide-react\/dist\/esm\/icons\//, minShareCount: 2, priority: 3 },
  { name: 'common', minShareCount: 150, priority: 2 },
  {
    name: 'frame',
    test: /src\/core\/(data|frame|live|session|talk|ui|workspaces)\/[^/]+$/,
    minShareCount: 30,
    priority: 1,
  },
]

const define = { __BUILD_VERSION__: JSON.stringify(version) }

export default defineConfig({
  plugins: [
    react(),
    tailwindcss(),
    pdfParts(),
    fontPieces(),
    iconPieces(),
    countryTable(),
    outsideBuild(define),
  ],
  define,
  // The trial data of `npm run dev` lies there, and changes all the time.
  server: { port: 8080, strictPort: true, watch: { ignored: ['**/.cache/**'] } },
  build: {
    target: 'es2024',
    chunkSizeWarningLimit: 900,
    rolldownOptions: { output: { codeSplitting: { groups: sharedFiles } } },
  },
})

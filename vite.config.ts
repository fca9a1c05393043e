import { readdirSync, readFileSync } from 'node:fs'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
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

const define = { __BUILD_VERSION__: JSON.stringify(version) }

export default defineConfig({
  plugins: [react(), tailwindcss(), pdfParts(), outsideBuild(define)],
  define,
  server: { port: 8080, strictPort: true },
  build: { target: 'es2024', chunkSizeWarningLimit: 900 },
})

import { readFileSync } from 'node:fs'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

const { version } = JSON.parse(readFileSync(new URL('./package.json', import.meta.url), 'utf8'))

export default defineConfig({
  plugins: [react(), tailwindcss()],
  define: { __BUILD_VERSION__: JSON.stringify(version) },
  server: { port: 8080, strictPort: true },
  build: { target: 'es2024', chunkSizeWarningLimit: 900 },
})

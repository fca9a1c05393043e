import { defineConfig } from 'vitest/config'

export default defineConfig({
  define: { __BUILD_VERSION__: '"test"' },
  test: {
    include: ['{src,shell,backend,supabase,scripts}/**/*.test.{ts,tsx}'],
    // A test of a screen or hook asks for a document with: // @vitest-environment jsdom
    environment: 'node',
    pool: 'threads',
    testTimeout: 20_000,
    hookTimeout: 60_000,
  },
})

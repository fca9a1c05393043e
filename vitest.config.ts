import { defineConfig } from 'vitest/config'

const shared = {
  define: { __BUILD_VERSION__: '"test"' },
}

export default defineConfig({
  test: {
    reporters: ['default', './scripts/closingLine.ts'],
    projects: [
      {
        ...shared,
        test: {
          name: 'rules',
          include: ['{src,shell,backend,supabase,scripts}/**/*.test.{ts,tsx}'],
          // A test of a screen or hook asks for a document with: // @vitest-environment jsdom
          environment: 'node',
          setupFiles: ['tests/ground/patience.ts', 'tests/ground/fonts.ts'],
          // Years pass in some of them, day by day, which takes a busy machine minutes.
          testTimeout: 300_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 15_000 } },
        },
      },
      {
        ...shared,
        test: {
          name: 'journeys',
          include: ['tests/journeys/**/*.test.ts'],
          globalSetup: 'tests/ground/serveBuiltPage.ts',
          // Waiting ends with what is awaited; a busy machine may take long for it.
          testTimeout: 180_000,
          expect: { poll: { timeout: 30_000 } },
          hookTimeout: 120_000,
          // Each file drives a browser of its own; a few at a time, after the others, leave it room.
          maxWorkers: 4,
          // A browser on a busy machine now and then misses a press; a fault fails both times.
          retry: 1,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})

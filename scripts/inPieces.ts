import type { BuildOptions } from 'esbuild'

/** How functions are built: what several use is there once, and what few calls need loads when one does. */
export const inPieces: BuildOptions = {
  bundle: true,
  splitting: true,
  minify: true,
  // Errors are told apart by their names.
  keepNames: true,
  format: 'esm',
  platform: 'node',
  chunkNames: '_shared/[name]-[hash]',
  logLevel: 'warning',
}

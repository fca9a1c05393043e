/** `npm run bench [name]`: figures that this product promises, as ratios and times of one run. */
import { globSync } from 'node:fs'
import { basename, join } from 'node:path'

export interface Figure {
  what: string
  measured: string
  promised: string
}

const wanted = process.argv[2]
for (const file of globSync('bench/*.ts', { cwd: import.meta.dirname }).sort()) {
  if (wanted && basename(file, '.ts') !== wanted) continue
  const { default: bench } = (await import(join(import.meta.dirname, file))) as {
    default: () => Promise<Figure[]>
  }
  for (const { what, measured, promised } of await bench())
    console.log(`${what}: ${measured} (${promised})`)
}
process.exit()

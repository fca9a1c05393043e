import { createHash } from 'node:crypto'
import { existsSync, globSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

const root = join(import.meta.dirname, '..')

/** Does a step of the build again only when its sources or the page's settings have changed. */
export async function whenChanged(
  step: string,
  { sources, result }: { sources: readonly string[]; result: string },
  build: () => Promise<unknown>,
): Promise<void> {
  const stamp = join(root, '.cache', `${step}.done`)
  const fingerprint = await fingerprintOf(sources)
  const done = await readFile(stamp, 'utf8').catch(() => '')
  if (done === fingerprint && existsSync(result)) return
  await build()
  await mkdir(join(root, '.cache'), { recursive: true })
  await writeFile(stamp, fingerprint)
}

async function fingerprintOf(sources: readonly string[]): Promise<string> {
  const hash = createHash('sha256')
  for (const [name, value] of Object.entries(process.env).sort()) {
    if (name.startsWith('VITE_')) hash.update(`${name}=${value}\n`)
  }
  const files = globSync(sources, { cwd: root })
    .filter((file) => !/\.(test\.tsx?|generated\.ts)$/.test(file))
    .sort()
  const contents = await Promise.all(files.map((file) => readFile(join(root, file))))
  files.forEach((file, index) => {
    hash.update(`${file}\n`).update(contents[index] ?? '')
  })
  return hash.digest('hex')
}

/**
 * Imports run one way, types included. The rooms are read from the folders that exist, so a new
 * app is guarded from its first day. Prints each import that leans the wrong way and exits with 1.
 */
import { globSync, readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'

const root = join(import.meta.dirname, '..')
const aliases: Record<string, string> = JSON.parse(
  readFileSync(join(root, 'package.json'), 'utf8'),
).imports

/** The room a file stands in: `src/apps/<app>` is a room of its own. */
function roomOf(file: string): string {
  const [top = '', second = '', third = ''] = file.split('/')
  if (top !== 'src') return top
  if (second === 'apps') return `src/apps/${third}`
  return file.split('/').length > 2 ? `src/${second}` : 'src'
}

const mayUse: Record<string, string[]> = {
  'src/lib': [],
  'src/core': ['src/lib', 'src/desktop'],
  'src/desktop': ['src/lib'],
  shell: ['src/desktop', 'src/lib', 'backend'],
  supabase: ['src/lib'],
  backend: ['supabase', 'src/lib'],
}

function allowed(from: string, to: string, target: string): boolean {
  if (from === to || ['src', 'scripts', 'tests', ''].includes(from)) return true
  if (from.startsWith('src/apps/')) {
    return (
      ['src/core', 'src/lib', 'src/desktop'].includes(to) ||
      (to.startsWith('src/apps/') && target === `${to}/public.ts`)
    )
  }
  return mayUse[from]?.includes(to) ?? false
}

function resolve(file: string, specifier: string): string | undefined {
  if (specifier.startsWith('.')) return relative(root, join(root, dirname(file), specifier))
  const alias = Object.entries(aliases).find(([name]) => specifier.startsWith(name.slice(0, -1)))
  return alias && join(alias[1].slice(0, -1), specifier.slice(alias[0].length - 1))
}

const files = globSync('{src,shell,backend,supabase}/**/*.{ts,tsx}', { cwd: root })
let wrong = 0
for (const file of files) {
  const source = readFileSync(join(root, file), 'utf8')
  const isTest = /\.test\.tsx?$/.test(file)
  for (const match of source.matchAll(/(?:\bfrom|\bimport)\s*\(?\s*['"]([^'"\n]+)['"]/g)) {
    const target = resolve(file, match[1] ?? '')
    if (!target || (isTest && target.startsWith('tests/'))) continue
    if (allowed(roomOf(file), roomOf(target), target)) continue
    const line = source.slice(0, match.index).split('\n').length
    console.error(`${file}:${line} ${roomOf(file)} may not use ${target}`)
    wrong += 1
  }
}
if (wrong > 0) process.exit(1)

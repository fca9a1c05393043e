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

const files = globSync('{src,shell,backend,supabase}/**/*.{ts,tsx}', { cwd: root }).filter(
  (file) => !file.endsWith('.generated.ts'),
)
let wrong = 0
const uses = new Map<string, Set<string>>()
for (const file of files) {
  const source = readFileSync(join(root, file), 'utf8')
  const isTest = /\.test\.tsx?$/.test(file)
  for (const match of source.matchAll(/(?:\bfrom|\bimport)\s*\(?\s*['"]([^'"\n]+)['"]/g)) {
    const target = resolve(file, match[1] ?? '')
    if (!target || (isTest && target.startsWith('tests/'))) continue
    const [from, to] = [roomOf(file), roomOf(target)]
    if (from !== to && !isTest) uses.set(from, (uses.get(from) ?? new Set()).add(to))
    if (allowed(from, to, target)) continue
    const line = source.slice(0, match.index).split('\n').length
    console.error(`${file}:${line} ${from} may not use ${target}`)
    wrong += 1
  }
}

/** The way by which a room comes to use itself, if there is one. */
function circleFrom(room: string, way: string[] = [room]): string[] | undefined {
  for (const next of uses.get(way.at(-1)!) ?? []) {
    if (next === room) return [...way, room]
    const circle = !way.includes(next) && circleFrom(room, [...way, next])
    if (circle) return circle
  }
}
for (const room of uses.keys()) {
  const circle = room.startsWith('src/apps/') && circleFrom(room)
  // Each is found from every room on it.
  if (!circle || [...circle].sort()[0] !== room) continue
  console.error(
    `${circle.join(' uses ')}. Let one offer links to its records in its app.ts instead.`,
  )
  wrong += 1
}
if (wrong > 0) process.exit(1)

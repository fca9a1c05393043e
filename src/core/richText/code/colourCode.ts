import type { Syntax } from 'refractor/core'
import type { Grammar } from './codeLanguages.ts'

export interface ColouredPart {
  from: number
  to: number
  /** What it is, as in "token keyword". */
  className: string
}

type Loader = () => Promise<{ default: Syntax }>

/** Each comes with a text that needs it. */
const loaders: Record<Exclude<Grammar, 'plaintext'>, Loader> = {
  javascript: () => import('refractor/javascript'),
  typescript: () => import('refractor/typescript'),
  jsx: () => import('refractor/jsx'),
  tsx: () => import('refractor/tsx'),
  markup: () => import('refractor/markup'),
  css: () => import('refractor/css'),
  python: () => import('refractor/python'),
  json: () => import('refractor/json'),
  sql: () => import('refractor/sql'),
  bash: () => import('refractor/bash'),
  markdown: () => import('refractor/markdown'),
  yaml: () => import('refractor/yaml'),
  rust: () => import('refractor/rust'),
  go: () => import('refractor/go'),
  java: () => import('refractor/java'),
  c: () => import('refractor/c'),
  cpp: () => import('refractor/cpp'),
  csharp: () => import('refractor/csharp'),
  ruby: () => import('refractor/ruby'),
  php: () => import('refractor/php'),
  kotlin: () => import('refractor/kotlin'),
  swift: () => import('refractor/swift'),
  scala: () => import('refractor/scala'),
  dart: () => import('refractor/dart'),
  lua: () => import('refractor/lua'),
  r: () => import('refractor/r'),
  perl: () => import('refractor/perl'),
  graphql: () => import('refractor/graphql'),
  docker: () => import('refractor/docker'),
  ini: () => import('refractor/ini'),
  toml: () => import('refractor/toml'),
  diff: () => import('refractor/diff'),
  regex: () => import('refractor/regex'),
  haskell: () => import('refractor/haskell'),
  groovy: () => import('refractor/groovy'),
  elixir: () => import('refractor/elixir'),
  erlang: () => import('refractor/erlang'),
  clojure: () => import('refractor/clojure'),
  fsharp: () => import('refractor/fsharp'),
  objectivec: () => import('refractor/objectivec'),
  powershell: () => import('refractor/powershell'),
  makefile: () => import('refractor/makefile'),
  nginx: () => import('refractor/nginx'),
  hcl: () => import('refractor/hcl'),
}

type Highlighter = typeof import('refractor/core')['refractor']
type Coloured = ReturnType<Highlighter['highlight']>

let highlighter: Highlighter | undefined
const loading = new Map<Grammar, Promise<void>>()

/** Makes a grammar ready. Without a connection the code stays plain, and is tried again. */
export function loadGrammar(grammar: Grammar): Promise<void> {
  if (grammar === 'plaintext') return Promise.resolve()
  const known = loading.get(grammar)
  if (known) return known
  const work = Promise.all([import('refractor/core'), loaders[grammar]()]).then(
    ([{ refractor }, { default: syntax }]) => {
      refractor.register(syntax)
      highlighter = refractor
    },
  )
  loading.set(grammar, work)
  work.catch(() => loading.delete(grammar))
  return work
}

/** Colouring more at every key would make typing slow. */
const longest = 20_000

/** The parts of a code that have a colour; nothing until its grammar is ready. */
export function colourCode(code: string, grammar: Grammar): ColouredPart[] | undefined {
  if (grammar === 'plaintext') return []
  if (!highlighter?.registered(grammar)) return undefined
  const parts: ColouredPart[] = []
  let at = 0
  const visit = (node: Coloured | Coloured['children'][number], names: string) => {
    if (node.type === 'text') {
      const from = at
      at += node.value.length
      if (names) parts.push({ from, to: at, className: names })
      return
    }
    if (!('children' in node)) return
    const own = 'properties' in node ? node.properties.className : undefined
    const className = Array.isArray(own) ? own.join(' ') : names
    for (const child of node.children) visit(child, className)
  }
  visit(highlighter.highlight(code.slice(0, longest), grammar), '')
  return parts
}

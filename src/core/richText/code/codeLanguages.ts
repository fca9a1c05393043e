import { detectCodeLanguage } from './detectCodeLanguage.ts'

/** The grammars that colour code, with the names by which texts call them. */
const namesByGrammar = {
  javascript: ['javascript', 'js'],
  typescript: ['typescript', 'ts'],
  jsx: ['jsx'],
  tsx: ['tsx'],
  markup: ['html', 'xml', 'svg', 'markup'],
  css: ['css', 'scss', 'less'],
  python: ['python', 'py'],
  json: ['json', 'json5'],
  sql: ['sql'],
  bash: ['bash', 'sh', 'shell', 'zsh'],
  markdown: ['markdown', 'md'],
  yaml: ['yaml', 'yml'],
  rust: ['rust', 'rs'],
  go: ['go', 'golang'],
  java: ['java'],
  c: ['c'],
  cpp: ['cpp', 'c++'],
  csharp: ['csharp', 'c#', 'cs'],
  ruby: ['ruby', 'rb'],
  php: ['php'],
  kotlin: ['kotlin', 'kt'],
  swift: ['swift'],
  scala: ['scala'],
  dart: ['dart'],
  lua: ['lua'],
  r: ['r'],
  perl: ['perl', 'pl'],
  graphql: ['graphql', 'gql'],
  docker: ['dockerfile', 'docker'],
  ini: ['ini'],
  toml: ['toml'],
  diff: ['diff'],
  regex: ['regex'],
  haskell: ['haskell', 'hs'],
  groovy: ['groovy'],
  elixir: ['elixir', 'ex'],
  erlang: ['erlang', 'erl'],
  clojure: ['clojure', 'clj'],
  fsharp: ['fsharp', 'f#'],
  objectivec: ['objectivec', 'objective-c'],
  powershell: ['powershell', 'ps1'],
  makefile: ['makefile', 'make'],
  nginx: ['nginx'],
  hcl: ['hcl', 'terraform', 'tf'],
  // Diagrams are drawn, so their source stays plain.
  plaintext: ['plaintext', 'text', 'txt', 'mermaid', 'mmd'],
} as const

export type Grammar = keyof typeof namesByGrammar

/** The grammar of each language, by every name that it goes by. */
export const codeLanguageAliases: Readonly<Record<string, Grammar>> = Object.fromEntries(
  Object.entries(namesByGrammar).flatMap(([grammar, names]) =>
    names.map((name) => [name, grammar as Grammar]),
  ),
)

export const grammarOf = (language: string): Grammar =>
  (Object.hasOwn(codeLanguageAliases, language.toLowerCase()) &&
    codeLanguageAliases[language.toLowerCase()]) ||
  'plaintext'

/** Nobody chose these: they are what a block begins with. */
const isUnnamed = (language: string) => /^(?:plaintext|text|txt)?$/i.test(language)

interface CodeAttributes {
  language?: unknown
  languageLocked?: unknown
}

/** The language in which a block is shown: the one it has, else the one that it seems to be in. */
export function languageOf({ language, languageLocked }: CodeAttributes, code: string): string {
  const named = typeof language === 'string' ? language : ''
  return languageLocked === true || !isUnnamed(named) ? named : detectCodeLanguage(code)
}

/**
 * The language that a block has after its code was changed. One that somebody chose, or that a file
 * named, is no guess and stays.
 */
export function languageAfter(attributes: CodeAttributes, before: string, after: string): string {
  const { language, languageLocked } = attributes
  const named = typeof language === 'string' ? language : ''
  const isGuess = isUnnamed(named) || named === detectCodeLanguage(before)
  return languageLocked !== true && isGuess ? detectCodeLanguage(after) : named
}

const labels: Record<string, string> = {
  plaintext: 'Plain text',
  javascript: 'JavaScript',
  typescript: 'TypeScript',
  jsx: 'JSX',
  tsx: 'TSX',
  html: 'HTML',
  xml: 'XML',
  svg: 'SVG',
  css: 'CSS',
  scss: 'SCSS',
  less: 'Less',
  json: 'JSON',
  sql: 'SQL',
  yaml: 'YAML',
  cpp: 'C++',
  csharp: 'C#',
  php: 'PHP',
  graphql: 'GraphQL',
  ini: 'INI',
  toml: 'TOML',
  regex: 'Regular expression',
  fsharp: 'F#',
  objectivec: 'Objective-C',
  powershell: 'PowerShell',
  hcl: 'HCL',
  mermaid: 'Mermaid',
}
const withCapital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/** What people can choose, each language once. */
export const languageChoices = [
  ...Object.values(namesByGrammar).map(([first]) => first),
  ...['xml', 'svg', 'scss', 'less', 'mermaid'],
]
  .map((id) => ({
    id,
    label: labels[id] ?? withCapital(id),
    otherNames: Object.keys(codeLanguageAliases).filter(
      (name) => codeLanguageAliases[name] === codeLanguageAliases[id],
    ),
  }))
  .sort((a, b) => a.label.localeCompare(b.label, 'en'))

export function languageLabel(language: string): string {
  const name = language.toLowerCase()
  const choice =
    languageChoices.find(({ id }) => id === name) ??
    languageChoices.find(({ otherNames }) => otherNames.includes(name))
  return choice?.label ?? language
}

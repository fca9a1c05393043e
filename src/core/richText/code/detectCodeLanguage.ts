/** A tag, rule or keyword stands near the beginning; reading on would make typing in long code slow. */
const longest = 20_000

/** Whether a word is followed by "=" on its line. */
const isDeclaration = (text: string) =>
  text.split('\n').some((line) => {
    const at = line.search(/\b(?:const|let|var)\b/)
    return at >= 0 && line.includes('=', at)
  })

const isJson = (text: string) => {
  if (!/^[{[]/.test(text) || !/[}\]]$/.test(text)) return false
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}

type Rule = [language: string, holds: (text: string, firstLine: string) => boolean]

const script = (names: string): Rule[1] => {
  const pattern = new RegExp(`^#!.*\\b(?:${names})\\b`)
  return (_, firstLine) => pattern.test(firstLine)
}
const has =
  (...patterns: RegExp[]): Rule[1] =>
  (text) =>
    patterns.some((pattern) => pattern.test(text))

const publicType = /\b(?:public|private|protected)\s+(?:static\s+)?(?:class|interface|enum)\s+\w+/
const using = /\busing\s+System\b/

/** Tried in this order: the first that holds tells the language. */
const rules: Rule[] = [
  ['javascript', script('node|deno')],
  ['python', script('python|py')],
  ['bash', script('bash|sh|zsh')],
  ['ruby', script('ruby')],
  ['perl', script('perl')],
  ['html', has(/^<!doctype html/i, /<\/?(?:html|body|div|span|head|meta)\b/i)],
  ['xml', has(/^<\?xml/i)],
  ['json', isJson],
  [
    'typescript',
    has(/\b(?:interface|enum|type)\s+\w+\s*[={]/, /:\s*(?:string|number|boolean|any|void)\b/),
  ],
  ['javascript', (text) => isDeclaration(text) || /\bfunction\b\s*\w*\s*\(|=>\s*[{(]/.test(text)],
  [
    'python',
    has(/^[^\S\n]*(?:def|class)\s+\w+\s*[(:]/m, /^import\s+\w/m, /^from\s+\w+\s+import\b/m),
  ],
  ['rust', (text) => /\bfn\s+\w+\s*\(/.test(text) && /\b(?:let|mut|impl|trait)\b/.test(text)],
  ['go', (text) => /^package\s+\w/m.test(text) && /\bfunc\s+\w+\s*\(/.test(text)],
  ['csharp', (text) => publicType.test(text) && using.test(text)],
  ['java', has(publicType)],
  ['sql', has(/^[^\S\n]*(?:select|insert|update|delete|create|alter|drop)\b/im)],
  ['css', has(/[\w-]\s*\{[^}:]*:[^}]*\}/)],
  ['bash', has(/^[^\S\n]*(?:echo|export|cd|ls|grep|sudo|apt|brew|curl|wget)\b/m)],
  ['yaml', (text) => !/^[{[]/.test(text) && /^[\w-]+:[^\S\n]*\S/m.test(text)],
  ['dockerfile', has(/^[^\S\n]*(?:FROM|RUN|CMD|ENTRYPOINT|COPY|ADD|WORKDIR|EXPOSE)\b/m)],
  ['markdown', has(/^#{1,6}[^\S\n]+\S/m, /^[^\S\n]*[-*][^\S\n]+\S/m)],
]

/** The language that a piece of code seems to be written in. */
export function detectCodeLanguage(code: string): string {
  const whole = code.trim()
  const text = whole.slice(0, longest)
  const [firstLine = ''] = text.split('\n', 1)
  const found = rules.find(([, holds]) => holds(holds === isJson ? whole : text, firstLine))
  return found?.[0] ?? 'plaintext'
}

import { languageCode } from './languages.ts'

const one = 'nplurals=1; plural=0;'
const usual = 'nplurals=2; plural=(n != 1);'
const afterOne = 'nplurals=2; plural=(n > 1);'
const slavic =
  'nplurals=3; plural=(n%10==1 && n%100!=11 ? 0 : n%10>=2 && n%10<=4 && (n%100<10 || n%100>=20) ? 1 : 2);'
const few = 'nplurals=3; plural=(n==1 ? 0 : n>=2 && n<=4 ? 1 : 2);'

const rules: Record<string, string> = {
  zh: one,
  ja: one,
  ko: one,
  vi: one,
  th: one,
  id: one,
  ms: one,
  fr: afterOne,
  tr: afterOne,
  fa: afterOne,
  ru: slavic,
  uk: slavic,
  hr: slavic,
  cs: few,
  sk: few,
  pl: 'nplurals=3; plural=(n==1 ? 0 : n%10>=2 && n%10<=4 && (n%100<10 || n%100>=20) ? 1 : 2);',
  ro: 'nplurals=3; plural=(n==1 ? 0 : n==0 || (n%100>0 && n%100<20) ? 1 : 2);',
  ar: 'nplurals=6; plural=(n==0 ? 0 : n==1 ? 1 : n==2 ? 2 : n%100>=3 && n%100<=10 ? 3 : n%100>=11 ? 4 : 5);',
}

/** How a language forms plurals, as gettext catalogues say it. */
export const pluralRule = (language: string): string => rules[languageCode(language)] ?? usual

const operators = ['||', '&&', '==', '!=', '<=', '>=', '<', '>', '+', '-', '*', '/', '%']
const strength = (operator: string) =>
  [['||'], ['&&'], ['==', '!='], ['<', '>', '<=', '>='], ['+', '-'], ['*', '/', '%']].findIndex(
    (group) => group.includes(operator),
  )

/** Works out an expression of C with the one variable "n". It comes from a file, so it is read and never run. */
function evaluate(expression: string, n: number): number {
  const signs = expression.match(/\d+|n|[|&=!<>]=?[|&]?|[?:()+\-*/%]/g) ?? []
  let at = 0
  const take = (sign: string) => {
    const isNext = signs[at] === sign
    if (isNext) at += 1
    return isNext
  }
  const value = (): number => {
    if (take('!')) return Number(!value())
    if (take('(')) {
      const inner = choice()
      take(')')
      return inner
    }
    const sign = signs[at++]
    return sign === 'n' ? n : Number(sign)
  }
  const binary = (least: number): number => {
    let left = value()
    for (;;) {
      const operator = signs[at] ?? ''
      if (!operators.includes(operator) || strength(operator) < least) return left
      at += 1
      const right = binary(strength(operator) + 1)
      left = apply(operator, left, right)
    }
  }
  const choice = (): number => {
    const condition = binary(0)
    if (!take('?')) return condition
    const yes = choice()
    take(':')
    const no = choice()
    return condition ? yes : no
  }
  return choice()
}

function apply(operator: string, a: number, b: number): number {
  switch (operator) {
    case '||':
      return Number(a || b) && 1
    case '&&':
      return Number(a && b) && 1
    case '==':
      return Number(a === b)
    case '!=':
      return Number(a !== b)
    case '<':
      return Number(a < b)
    case '>':
      return Number(a > b)
    case '<=':
      return Number(a <= b)
    case '>=':
      return Number(a >= b)
    case '+':
      return a + b
    case '-':
      return a - b
    case '*':
      return a * b
    case '/':
      return Math.trunc(a / b)
    default:
      return a % b
  }
}

/** The forms of a rule, each with the first numbers that it is for; nothing where the rule can't be read. */
export function pluralForms(rule: string): number[][] | undefined {
  const [, count, expression] = /nplurals\s*=\s*(\d)\s*;\s*plural\s*=\s*([^;]+)/.exec(rule) ?? []
  if (!count || !expression || !Number(count)) return undefined
  const forms: number[][] = Array.from({ length: Number(count) }, () => [])
  for (let n = 0; n <= 200; n += 1) {
    const form = forms[evaluate(expression, n)]
    if (!form) return undefined
    if (form.length < 5) form.push(n)
  }
  return forms
}

const names = ['zero', 'one', 'two', 'few', 'many', 'other']

/**
 * The forms of a text whose key ends in "other", by the keys beside it: {"one": "A file", "other": "%{count} files"} as
 * well as {"file_one": "A file", "file_other": "{{count}} files"}.
 */
export function formsBeside(key: string, keys: ReadonlySet<string>): string[] | undefined {
  const stem = /^(?:.+_)?(?=other$)/.exec(key)?.[0]
  if (stem === undefined) return undefined
  const own = names.filter((name) => keys.has(stem + name))
  return own.includes('one') && (stem || own.length === keys.size) ? own : undefined
}

/** The forms that a language has besides these, each with the first numbers that it is for. */
export function furtherForms(language: string, forms: readonly string[]) {
  const rules = new Intl.PluralRules(languageCode(language))
  const found = new Map<string, number[]>()
  for (let n = 0; n <= 200; n += 1) {
    const name = rules.select(n)
    if (!forms.includes(name)) found.set(name, [...(found.get(name) ?? []), n].slice(0, 5))
  }
  return names.flatMap((name) => {
    const numbers = found.get(name)
    return numbers ? [{ name, numbers }] : []
  })
}

export interface FurtherText {
  /** The key of the form beside it, with the name of this one. */
  key: string
  text: string
}

/** What was translated for the further forms of a text. */
export const furtherTexts = (
  key: string,
  forms: readonly string[] | undefined,
  language: string,
  textOf: (form: number) => string | undefined,
): FurtherText[] =>
  (forms ? furtherForms(language, forms) : []).flatMap(({ name }, i) => {
    const text = textOf(i + 1)
    return text ? [{ key: key.replace(/other$/, name), text }] : []
  })

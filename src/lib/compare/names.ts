import { toPlainLetters } from '../plainLetters.ts'

/** Marks that people may leave out. In other scripts they make another letter: か and が, प and पि. */
const accents =
  /([\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Arabic}\p{Script=Hebrew}])\p{M}+/gu

/**
 * A name as plain words parted by single blanks: no capitals, accents or marks. "J.P. Müller & Co."
 * is "jp muller and co".
 */
export const normalizeEntityName = (name: string): string =>
  toPlainLetters(name.normalize('NFKD').replace(accents, '$1').toLowerCase())
    .normalize('NFKC')
    .replace(/(?<!\p{L})(\p{L})\.(?=\p{L}(?!\p{L}))/gu, '$1')
    .replaceAll('&', ' and ')
    .replace(/['’`]/g, '')
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim()

const legalForms = new Set(
  (
    'inc incorporated llc llp lp lllp ltd limited corp corporation co company plc pllc gmbh mbh ag kg kgaa ug ' +
    'ohg se sa sas sasu sarl srl spa sl slu bv nv ab as asa aps oy oyj sp zoo sro doo kft zrt ' +
    'pte pty pvt private fzco fze fz fzllc wll dmcc kk lda ltda'
  ).split(' '),
)

const titles = new Set(
  'mr mrs ms miss mx dr prof professor sir dame lord lady hon rev ing herr frau mme eng sheikh'.split(
    ' ',
  ),
)
const degrees = new Set('phd md esq mba cpa cfa jd'.split(' '))

/** Takes a normalised name and leaves "Inc", "GmbH & Co. KG" and the like off its end. */
export function stripLegalSuffix(normalized: string): string {
  const words = normalized.split(' ')
  while (words.length > 1) {
    const last = words.at(-1)!
    // "GmbH and Co KG": the "and" only joins two legal forms.
    const joins = last === 'and' && legalForms.has(words.at(-2)!)
    if (!legalForms.has(last) && !joins) break
    words.pop()
  }
  return words.join(' ')
}

/** Takes a normalised name and leaves out "Dr", "Mrs" and degrees; "Jr" tells two people apart and stays. */
export function stripPersonTitles(normalized: string): string {
  const words = normalized.split(' ')
  while (words.length > 1 && titles.has(words[0]!)) words.shift()
  while (words.length > 1 && degrees.has(words.at(-1)!)) words.pop()
  return words.join(' ')
}

const wordsAgree = (a: string, b: string) =>
  a === b || (a.length === 1 && b.startsWith(a)) || (b.length === 1 && a.startsWith(b))

/**
 * How much of a person's longer name a shorter form keeps: "A Lind" and "Ada Teodora Lind" are 2 of 3
 * words. 0 when it is no shorter form.
 */
export function shorterNameFormScore(a: string, b: string): number {
  const [shorter, longer] = [a, b]
    .map((name) => name.split(' ').filter(Boolean))
    .sort((one, other) => one.length - other.length) as [string[], string[]]
  if (shorter.length < 2 || shorter.length === longer.length) return 0
  if (!wordsAgree(shorter[0]!, longer[0]!) || !wordsAgree(shorter.at(-1)!, longer.at(-1)!)) return 0
  let next = 1
  for (const word of shorter.slice(1, -1)) {
    while (next < longer.length - 1 && !wordsAgree(word, longer[next]!)) next += 1
    if (next >= longer.length - 1) return 0
    next += 1
  }
  return shorter.length / longer.length
}

/** What is compared of a party. */
export interface NameForms {
  email: string
  name: string
  /** Without the legal form. */
  entity: string
  /** Without titles. */
  person: string
}

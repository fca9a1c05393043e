import { describe, expect, it } from 'vitest'
import { docText } from '#lib/richText/docText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { collectVariableKeys } from '#lib/templates/resolveVariables.ts'
import { variableType } from '#lib/templates/variable.ts'
import { variables } from '#lib/templates/variables.ts'
import type { StudioTemplate } from '../template.ts'
import { builtInTemplates, defaultSelection } from './builtInTemplates.ts'

const linesOf = (document: RichDocument) =>
  docText(document, {
    wordsOf: ({ type, attrs }) => (type === variableType ? `<${attrs?.key}>` : undefined),
  }).text.split('\n')

const build = (key: string, options: Record<string, boolean>) =>
  linesOf(builtInTemplates.find((template) => template.key === key)!.buildBody!(options))

/** Every option alone, all of them, and none. */
const choices = ({ options = [] }: StudioTemplate) => [
  {},
  defaultSelection(options),
  Object.fromEntries(options.map(({ key }) => [key, true])),
  ...options.map(({ key }) => ({ [key]: true })),
]

describe.each(builtInTemplates.map((template) => [template.name, template] as const))(
  '%s',
  (_, template) => {
    it('numbers its clauses without gaps and refers to ones that it has, whatever is chosen', () => {
      for (const selection of choices(template)) {
        const lines = linesOf(template.buildBody!(selection))
        const clauses = new Set<string>()
        let section = 0
        let clause = 0
        for (const line of lines) {
          const heading = /^(\d+)\. \S/.exec(line)
          const numbered = /^(\d+)\.(\d+) \S/.exec(line)
          if (heading) {
            section += 1
            clause = 0
            expect(Number(heading[1])).toBe(section)
            clauses.add(heading[1]!)
          } else if (numbered) {
            clause += 1
            expect(numbered[0].split(' ')[0]).toBe(`${section}.${clause}`)
            clauses.add(`${section}.${clause}`)
          }
        }
        const text = lines.join('\n')
        for (const [, number] of text.matchAll(/(?:[Cc]lauses?|[Ss]ections?) (\d+(?:\.\d+)?)\b/g)) {
          // Laws have sections too.
          if (!['83', '422'].includes(number!)) expect(clauses).toContain(number)
        }
        // Nothing of the way in which the texts are written is left in them.
        expect(/[§#{}|]|\*\*|undefined/.exec(text)).toBeNull()
      }
    })

    it('asks only for fields that are known and that it prints', () => {
      const all = choices(template).flatMap((selection) =>
        collectVariableKeys(template.buildBody!(selection)),
      )
      expect(all.filter((key) => !variables[key])).toEqual([])
      const signed = template.signatureParties.map(({ nameKey }) => nameKey)
      expect(template.requiredKeys.filter((key) => ![...all, ...signed].includes(key))).toEqual([])
    })
  },
)

const headings = (lines: string[]) => lines.filter((line) => /^\d+\. /.test(line))

it('renumbers the note with its options, and the reference of the confidentiality clause', () => {
  expect(headings(build('convertible-note', {}))).toEqual([
    '1. Definitions',
    '2. Principal and Interest',
    '3. Conversion',
    '4. Default',
    '5. Ranking and Status',
    '6. Warranties',
    '7. General Provisions',
  ])
  const options = { prepayment_consent: true, confidentiality: true, wiring_schedule: true }
  const full = build('convertible-note', options)
  expect(headings(full).slice(4)).toEqual([
    '5. Prepayment',
    '6. Ranking and Status',
    '7. Warranties',
    '8. Confidential Information',
    '9. General Provisions',
  ])
  expect(full.find((line) => line.startsWith('8.4'))).toContain('in this clause 8 survive')
  const closing = full.findIndex((line) => line.startsWith('The parties have signed this Note'))
  expect(full[closing + 1]).toBe('Schedule 1 — Wiring Instructions')
})

it.each([
  [{}, 'the section titled “Confidentiality”, which is a binding obligation'],
  [
    { exclusivity: true },
    'the sections titled “Exclusivity” and “Confidentiality”, which are binding obligations',
  ],
])('excepts the binding sections of a term sheet with %j', (options, words) => {
  expect(build('term-sheet', options).join()).toContain(`Except for ${words}, it does not bind`)
})

it('keeps the price terms of a SAFE apart', () => {
  const price = (options: Record<string, boolean>) =>
    /divided by (.+?)\./.exec(build('safe', options).find((line) => line.startsWith('3.1'))!)?.[1]
  expect([
    price({ cap_and_discount: true }),
    price({ cap_only: true }),
    price({ discount_only: true }),
    price({ uncapped: true }),
  ]).toEqual([
    'the lower of the Discount Price and the Cap Price',
    'the lower of the Financing Price and the Cap Price',
    'the Discount Price',
    'the Financing Price',
  ])
})

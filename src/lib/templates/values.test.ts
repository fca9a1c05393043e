/*
 * Checks how single values are written, how a field finds its value or its default, and how both
 * come together in a whole document. The definitions come from the product's own registry, so the
 * expected texts also depend on the kinds, defaults and exactness set there.
 */
import { expect, it } from 'vitest'
import type { RichNode } from '#lib/richText/document.ts'
import { type FormatOptions, formatVariableCurrency, formatVariableValue } from './formatValue.ts'
import {
  collectVariableKeys,
  resolvePlaceholder,
  resolveVariableNodes,
} from './resolveVariables.ts'
import { variableType } from './variable.ts'
import { variables } from './variables.ts'

const companyName: RichNode = {
  type: variableType,
  attrs: { key: 'company_name', label: 'Company Name', format: null },
}

// With German words, the pattern "MMM d, yyyy" is passed over, since date-fns would name the month
// in English, and the long form is used. The hint "currency:eur" is put in capitals and wins over
// the usual USD.
it.each<[string | undefined, unknown, FormatOptions, string]>([
  ['purchase_amount', 1234.567, {}, '$1,234.57'],
  ['purchase_amount', 250000, { locale: 'de-DE', currencyCode: 'EUR' }, '250.000,00\u00a0€'],
  ['purchase_amount', 250000, { formatHint: 'currency:eur' }, '€250,000.00'],
  ['purchase_amount', { amount: 5, currency: 'GBP' }, {}, '£5.00'],
  ['purchase_amount', 'to be agreed', {}, 'to be agreed'],
  // Rounded to cents, a share would cost another price, or nothing.
  ['strike_price', 0.125, {}, '$0.125'],
  ['par_value', 0.0001, {}, '$0.0001'],
  ['discount_rate', 17.5, {}, '17.5%'],
  ['share_count', 1234567, { locale: 'en-IN' }, '12,34,567'],
  ['closing_date', '2027-02-01', { formatHint: 'date:long' }, 'February 1, 2027'],
  ['closing_date', '2027-02-01', { dateFormat: 'dd/MM/yyyy' }, '01/02/2027'],
  [
    'closing_date',
    '2027-02-01',
    { locale: 'fr-FR', language: 'en', formatHint: 'date:long' },
    'February 1, 2027',
  ],
  [
    'closing_date',
    '2027-02-01',
    { locale: 'en-US', language: 'de', formatHint: 'date:long' },
    '1. Februar 2027',
  ],
  ['closing_date', '2027-02-01', { language: 'de', dateFormat: 'MMM d, yyyy' }, '1. Februar 2027'],
  ['closing_date', 'soon', {}, 'soon'],
  ['company_address', '410 Harbour Street,\nSan Diego', {}, '410 Harbour Street, San Diego'],
  [undefined, 42, {}, '42'],
])('writes %s %j with %j as %s', (key, value, options, text) => {
  // Without a key there is no definition, and the value is written as a plain string.
  expect(formatVariableValue(key ? variables[key] : undefined, value, options)).toBe(text)
})

it('writes a code that no currency has before the number', () => {
  // Intl throws on a code that isn't three letters, which leads to the fallback; that has no
  // currency style, so no ".00" follows.
  expect(formatVariableCurrency(1200, 'en-US', 'TOKENS')).toBe('TOKENS 1,200')
})

// "toString" exists on every plain object, so this row fails if the lookup stops asking for own
// keys.
it.each([
  ['an emptied field', 'vesting_months', { vesting_months: '' }, '{{x}}', 'missing-value'],
  ['a field that was never filled', 'vesting_months', {}, '48', undefined],
  ['an unknown field', 'toString', {}, '{{x}}', 'unknown-variable'],
  ['an unknown field with a value', 'colour', { colour: 'blue' }, 'blue', undefined],
])('resolves %s', (_, key, values, formatted, reason) => {
  // The raw text differs from each key, which shows that an unresolved field gives back what was
  // written.
  const placeholder = { raw: '{{x}}', key, start: 0, end: 0 }
  // Rows without a reason compare only the text and the flag.
  expect(resolvePlaceholder(placeholder, variables, values)).toMatchObject({
    formatted,
    ok: !reason,
    ...(reason && { reason }),
  })
})

it('puts values into a copy of the text, wherever fields stand', () => {
  const document: RichNode = {
    type: 'doc',
    content: [
      {
        type: 'paragraph',
        content: [
          companyName,
          {
            type: 'text',
            text: ' pays {{purchase_amount}} on {{ closing_date:date:long }} to {{nobody}}, {{',
            marks: [{ type: 'bold' }],
          },
          companyName,
        ],
      },
    ],
  }
  // A deep copy, since a shallow one would share the nodes and change along with them.
  const before = structuredClone(document)
  const values = { company_name: 'Lumen', purchase_amount: 5, closing_date: '2027-02-01' }
  const resolved = resolveVariableNodes(document, variables, values)
  // "nobody" has neither a value nor a definition, so its key stands in brackets. The last "{{" is
  // never closed and stays as text.
  expect(resolved.content?.[0]?.content).toEqual([
    { type: 'text', text: 'Lumen' },
    {
      type: 'text',
      text: ' pays $5.00 on February 1, 2027 to [nobody], {{',
      marks: [{ type: 'bold' }],
    },
    { type: 'text', text: 'Lumen' },
  ])
  expect(document).toEqual(before)
  const kept = resolveVariableNodes(document, variables, {}, { keepUnresolved: true })
  // The field was a node without written text, so its braces are rebuilt from the key.
  expect(kept.content?.[0]?.content?.[0]?.text).toBe('{{company_name}}')
  // The company's name stands twice but is listed once, at its first place; unknown keys count
  // too, as no registry is asked.
  expect(collectVariableKeys(document)).toEqual([
    'company_name',
    'purchase_amount',
    'closing_date',
    'nobody',
  ])
})

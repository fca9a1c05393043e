import { expect, it } from 'vitest'
import {
  type ConditionalFormatRule,
  evaluateConditionalFormat,
  newFormatRule,
  prepareConditionalFormats,
  readFormatRule,
} from './conditionalFormats.ts'
import { findValidationErrors, validateCellValue } from './validation.ts'

const rowsOf = (cells: readonly unknown[]) =>
  cells.map((p, index) => ({ id: `${index}`, data: { p } }))
const rule = (type: ConditionalFormatRule['type'], config = {}, priority = 0) => {
  const made = newFormatRule('p', type, priority)
  return { ...made, config: { ...made.config, ...config } } as ConditionalFormatRule
}
const scale = { type: '2color', minColor: '0 0% 100%', maxColor: '120 50% 50%' }

it('colours cells between the smallest and the largest number', () => {
  const look = (value: unknown, cells: unknown[], config: object) =>
    evaluateConditionalFormat(value, 'p', [rule('colorScale', config)], rowsOf(cells))
  expect(look(5, [5, 5], scale)).toEqual({
    backgroundColor: 'hsl(120 25% 75%)',
    textColor: 'hsl(0 0% 10%)',
  })
  expect(look(10, [0, '10 kg'], scale)?.textColor).toBe('hsl(0 0% 98%)')
  expect(look('x', [0, 10], scale)).toBeUndefined()
  const three = { type: '3color', midColor: '60 50% 50%', maxColor: '120 50% 50%' }
  expect(look(2, [1, 2, 90], three)?.backgroundColor).toBe('hsl(60 50% 50%)')
})

it('draws bars and icons by the place in the column', () => {
  const look = (type: 'dataBar' | 'iconSet', value: unknown, config = {}) =>
    evaluateConditionalFormat(value, 'p', [rule(type, config)], rowsOf([0, 50, 100]))
  expect(look('dataBar', 25)?.dataBar).toMatchObject({ percentage: 25, showValue: true })
  expect([67, 33, 32].map((value) => look('iconSet', value)?.icon)).toEqual(['🟢', '🟡', '🔴'])
  expect(look('iconSet', 67, { reverseIcons: true })?.icon).toBe('🔴')
  expect(look('iconSet', 67, { iconSet: 'toString' })).toBeUndefined()
})

const twelve = Array.from({ length: 12 }, (_, index) => index)

it.each([
  ['greaterThan', '', undefined, [5], ''],
  ['between', '2', '3', [1, 2, 3, 4], '12'],
  ['notBetween', 2, 3, [1, 2, 'x', 4], '03'],
  ['equalTo', 'Yes', undefined, ['YES', 'no', null], '0'],
  ['notEqualTo', 5, undefined, ['5.0', 6, 'x'], '12'],
  ['startsWith', 'A', undefined, ['abc', 'bca'], '0'],
  ['isEmpty', undefined, undefined, [null, '', 0], '01'],
  ['aboveAverage', undefined, undefined, [1, 2, 6, '9'], '23'],
  ['top10', undefined, undefined, [1, 2, 3, 4], '0123'],
  ['top10', undefined, undefined, twelve, '234567891011'],
  ['duplicates', undefined, undefined, ['a', 'A', 'b', null, ''], '0134'],
  ['unique', undefined, undefined, ['a', 'A', 'b'], '2'],
])('highlights cells that are %s %j %j: %j', (condition, value1, value2, cells, expected) => {
  const rows = rowsOf(cells)
  const look = prepareConditionalFormats({
    rules: [rule('highlight', { condition, value1, value2 })],
    rows,
  })
  expect(
    rows
      .filter(({ data }) => look('p', data.p))
      .map(({ id }) => id)
      .join(''),
  ).toBe(expected)
})

it('takes the first rule that applies, by the names of choices', () => {
  const rules = [
    rule('highlight', { condition: 'equalTo', value1: 'Done' }, 1),
    rule('colorScale', scale, 0),
  ]
  const options = { options: [{ id: 'o1', name: 'Done', color: 'green' }] }
  const properties = [{ id: 'p', name: 'P', type: 'select', options }]
  const look = prepareConditionalFormats({ rules, rows: rowsOf([1, 'Done']) })
  expect(look('p', 1)?.backgroundColor).toBe('hsl(120 25% 75%)')
  expect(look('p', 'Done')?.backgroundColor).toBe('hsl(45 100% 85%)')
  expect(look('other', 1)).toBeUndefined()
  const byName = prepareConditionalFormats({ rules, rows: rowsOf(['o1']), properties })
  expect(byName('p', 'o1')?.backgroundColor).toBe('hsl(45 100% 85%)')
})

it.each([
  ['required', {}, '', 'This field is required'],
  ['min', { value: 10 }, null, undefined],
  ['min', { value: '10' }, 9, 'Must be at least 10'],
  ['min', { value: '10' }, 10, undefined],
  ['min', { value: '' }, -1, 'Must be at least '],
  ['min', {}, -1, undefined],
  ['min', { value: '10' }, 'few', undefined],
  ['numberRange', { value: '1', value2: '5' }, 6, 'Must be between 1 and 5'],
  ['numberRange', { value: '1' }, 0, undefined],
  ['maxLength', { value: '3' }, 'four', 'Must be at most 3 characters'],
  ['regex', { value: '^[A-Z].*' }, 'small', 'Must match pattern: ^[A-Z].*'],
  ['regex', { value: '(' }, 'small', undefined],
  ['email', {}, 'ann@example.com', undefined],
  ['email', {}, 'ann b@example.com', 'Must be a valid email'],
  ['url', {}, 'word', 'Must be a valid URL'],
  ['url', { message: 'No link' }, 'word', 'No link'],
  ['dateAfter', { value: '2024-03-05' }, '2024-03-05', expect.stringContaining('Must be after ')],
  ['dateBefore', { value: '2024-03-05' }, '2024-03-05', expect.stringContaining('Must be before ')],
  ['dateBefore', { value: '2024-03-05' }, '2024-03-04', undefined],
  ['customList', { value: ['a', 'b'] }, 'c', 'Must be one of: a, b'],
  ['customList', { value: 'a' }, 'c', undefined],
])('checks by the rule %s %j the cell %j', (type, more, value, expected) => {
  const made = { id: 'r', type, enabled: true, ...more }
  expect(validateCellValue(made, value, String(value ?? ''), [value], 0)).toEqual(expected)
})

it('finds what breaks the rules of a table', () => {
  const rules = [
    { id: 'u', type: 'unique', enabled: true },
    { id: 'm', type: 'maxLength', value: '1', enabled: true },
    { id: 'off', type: 'required', enabled: false },
  ]
  const properties = [{ id: 'p', name: 'P', type: 'text', options: { validation: { rules } } }]
  const result = findValidationErrors(properties, rowsOf(['ab', 'AB', 'ab', '', '']))
  expect([result.totalErrors, result.errorCellCount]).toEqual([5, 3])
  expect(result.errorMap.get('2:p')?.map(({ ruleId }) => ruleId)).toEqual(['u', 'm'])
})

it.each(['colorScale', 'dataBar', 'iconSet', 'highlight'] as const)(
  'draws a %s whose stored settings are no such settings by the usual ones',
  (type) => {
    const stored = { id: '1', propertyId: 'p', priority: 0, enabled: true, type }
    const draw = (config: unknown) =>
      evaluateConditionalFormat(5, 'p', [readFormatRule({ ...stored, config })], rowsOf([5]))
    const usual = draw({})
    expect(usual).toBeDefined()
    const broken = { minColor: 5, midColor: {}, fillColor: [], iconSet: 7, thresholds: [null] }
    expect(draw({ ...broken, condition: 5, backgroundColor: null })).toEqual(usual)
  },
)

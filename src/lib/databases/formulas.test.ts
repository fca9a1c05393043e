import { expect, it } from 'vitest'
import { dateFromDay, isFormulaError, toText } from '#lib/formula/values.ts'
import {
  evaluateDatabaseFormula,
  evaluateFormula,
  formulaResultText,
  validateDatabaseFormula,
} from './formulas.ts'
import { cellText } from './propertyTypes.ts'

const options = { options: [{ id: 's1', name: 'Done', color: 'green' }] }
const properties = [
  { id: 'a', name: 'Item', type: 'title', is_title: true },
  { id: 'b', name: 'Price', type: 'number' },
  { id: 'c', name: 'Due', type: 'date' },
  { id: 'd', name: 'Status', type: 'select', options },
  { id: 'e', name: 'Set {1}', type: 'checkbox' },
  { id: 'f', name: 'Code', type: 'text' },
]
const rows = [
  { id: '1', data: { a: 'Pen', b: 10, c: '2024-01-31', d: 's1', e: true, f: '5' } },
  { id: '2', data: { a: 'ink', b: 30, c: null, d: 'gone', f: '' } },
  { id: '3', data: { a: 'Pad', b: 20, c: '2024-02-28', f: 'x' } },
]
const now = new Date(2024, 2, 1, 15, 30)

/** The answer in the first row, errors as their code and message. */
function answer(formula: string) {
  const value = evaluateFormula(formula, properties, rows, 0, { now })
  return isFormulaError(value) ? `${value.code} ${value.message}` : toText(value)
}

it.each([
  // Operators, by the precedence of other spreadsheets.
  ['=1 + 2 * 3 ^ 2', '19'],
  ['-2 ^ 2', '4'],
  ['2 ^ 3 ^ 2', '64'],
  ['10% * 50 & "x"', '5x'],
  ['0.1 + 0.2 = 0.3', 'TRUE'],
  ['0.1 + 0.2', '0.3'],
  ['"a" = "A" and not 1 > 2', 'TRUE'],
  ['1 < 2 && 3 != 3', 'FALSE'],
  ['"say ""hi"""', 'say "hi"'],
  ['1 / 0', '#VALUE! Division by zero'],
  ['"abc" + 1', '#VALUE! “abc” is not a number'],
  // Columns of the row, and cells of the table.
  ['{price} * 2', '20'],
  ['{Set {1}}}', 'TRUE'],
  ['{Status} = "done"', 'TRUE'],
  ['B3 + $B$2', '50'],
  ['Z9', ''],
  ['SUM(B1:B99) & SUM(C3:B2)', '6045400'],
  ['SUM(B:B) & ROWS($A:b)', '603'],
  ['{Gone} + 1', '#REF! Property not found: Gone'],
  ['B1:B3', '#VALUE! A range can’t stand where one value is needed'],
  // Days add and subtract, and months end where they end.
  ['{Due} + 1', '2024-02-01'],
  ['C3 - {Due}', '28'],
  ['{Due} < "2024-02-01"', 'TRUE'],
  ['EDATE({Due}, 1)', '2024-02-29'],
  ['EOMONTH(DATE(2023, 11, 30), 3)', '2024-02-29'],
  ['TODAY() - {Due}', '30'],
  ['DAYS("2024-03-01", "2024-02-28")', '2'],
  ['DAYS("2024-02-28", "2024-03-01")', '-2'],
  ['DAYS(5, TODAY())', '#VALUE! Invalid date'],
  ['DATEDIF("2024-01-31", "2025-03-01", "YM")', '1'],
  ['DATEDIF("2024-01-31", "2025-02-28", "M")', '12'],
  ['WEEKDAY("2024-03-03")', '1'],
  ['ISOWEEKNUM("2021-01-03") & " " & WEEKNUM("2021-01-03") & WEEKNUM("2021-01-03", 2)', '53 21'],
  ['NETWORKDAYS("2024-03-01", "2024-03-31", "2024-03-29")', '20'],
  ['WORKDAY("2024-03-01", 1)', '2024-03-04'],
  ['TEXT({Due}, "d mmm yyyy")', '31 Jan 2024'],
  ['TEXT(NOW(), "h:mm am/pm")', '3:30 PM'],
  // Lookups. The texts decide, so that the number 5 finds the text 5.
  ['VLOOKUP(25, B1:C3, 1)', '20'],
  ['VLOOKUP("Jam", A1:B3, 2)', '30'],
  ['VLOOKUP(25, B1:C3, 1, FALSE)', '#N/A Value not found'],
  ['VLOOKUP(5, F1:F3, 1)', '5'],
  ['VLOOKUP("Pen", A1:B3, 0)', '#REF! Column index 0 is out of range'],
  ['VLOOKUP("Pen", {Price}, 1)', '#VALUE! Second argument must be a range'],
  ['HLOOKUP("Pen", A1:B3, 3, TRUE)', 'Pad'],
  ['HLOOKUP("Pe", A1:B3, 1, TRUE)', '#N/A Value not found'],
  ['HLOOKUP("Pen", A1:B3, 4)', '#REF! Row index 4 is out of range'],
  ['INDEX(A1:B3, 2)', 'ink'],
  ['INDEX(A1:B3, 0)', '#REF! Row index out of range'],
  ['INDEX(A1:B3, 1, 3)', '#REF! Column index out of range'],
  ['INDEX(5, 1)', '#VALUE! First argument must be a range'],
  ['MATCH("INK", A1:A3, 0)', '2'],
  ['XLOOKUP(20, B1:B3, A1:A3) & XLOOKUP("Jam", A1:A3, B1:B3, "none")', 'Padnone'],
  // Over many cells texts and empty ones don't count, nor does an emptied one.
  ['AVERAGE(B1:B3, F1:F3)', '20'],
  ['MAX(C1:C3)', '2024-02-28'],
  ['COUNTA(F1:F3) & COUNTBLANK(F1:F3) & COUNT(A1:C3)', '215'],
  ['COUNTIF(A1:A3, "p*") & COUNTIF(B1:B3, ">=20") & COUNTIF(B1:B3, "<>20")', '222'],
  ['SUMIFS(B1:B3, A1:A3, "P*", B1:B3, ">10")', '20'],
  ['SUMIF(F1:F3, 5, B1:B3)', '10'],
  ['RANK({Price}, B1:B3) & SMALL(B1:B3, 2)', '320'],
  // Rounding goes by the digits that people see.
  ['ROUND(1.005, 2) & " " & ROUND(-2.5) & " " & ROUND(1234, -2)', '1.01 -3 1200'],
  ['MOD(-1, 3) & MOD(0.3, 0.1) & CEILING(0.3, 0.1)', '200.3'],
  [
    'VALUE("1,234.5") & TEXT(-1234.5, "#,##0.0;(#,##0.0);-") & TEXT(0, "0;-0;-") & TEXT(-5, "0;;0")',
    '1234.5(1,234.5)-',
  ],
  ['ROUND(PMT(0.05 / 12, 360, -100000), 2) & " " & ROUND(FV(0.01, 12, -100), 2)', '536.82 1268.25'],
  ['ROUND(PV(0.01, 12, -100, 0, 1), 2) & " " & ROUND(NPV(0.1, 100, 100), 2)', '1136.76 173.55'],
  ['INT(4.35 * 100) & " " & TRUNC(4.35 * 100) & " " & QUOTIENT(4.35 * 100, 5)', '435 435 87'],
  ['CEILING(-2.5, -2) & FLOOR(-2.5, -2) & CEILING(-2.5, 2) & FLOOR(-2.5, 2)', '-4-2-2-4'],
  ['TEXT(1.5, "[h]:mm") & " " & TEXT(0.0625, "[m]") & " " & TEXT(1.5, "h:mm")', '36:00 90 12:00'],
  ['TEXT(12345.678, "0.00E+00") & " " & TEXT(-0.00012, "0.0E+0")', '1.23E+04 -1.2E-4'],
  ['TEXT(1234567, "#,##0,") & " " & TEXT(1234567, "0.0,,") & "M"', '1,235 1.2M'],
  ['YEAR(DATE(24, 1, 1)) & " " & YEAR(DATE(1815, 1, 1))', '1924 1815'],
  ['VALUE("$1,000") + VALUE("-€ 5") + VALUE("12 €")', '1007'],
  ['SEARCH("l*o", "Hello") & SEARCH("?lo", "Hello") & SEARCH("~?", "Why?")', '334'],
  ['MATCH("p?d", A1:A3, 0) & MATCH("*k", A1:A3, 0)', '32'],
  ['SUMIFS(B1:B3, B1:B3, ">10", B1:B3, "<=30") & SUMIF(B1:B3, "<" & 20)', '5010'],
  ['COUNTIFS(B1:B3, ">10", C1:C3, "<>") & COUNTIFS(B1:B3, ">=10", B1:B3, "<30")', '12'],
  ['MATCH("x*", A1:A3, 0)', '#N/A Value not found'],
  ['COUNTIFS(A1:A3, "Pen", B1:B3, 10) & COUNTIFS(A1:A3, "p*", B1:B3, ">=10", B1:B3, "<20")', '11'],
  // Branches leave alone what they don't need, and errors travel until someone catches them.
  ['IF({Price} > 5, "yes", 1 / 0)', 'yes'],
  ['IFERROR(SUM(1, B1 / 0), "none")', 'none'],
  ['IF(FALSE, 1,) & ""', ''],
  ['IFNA(1 / 0, "none")', '#VALUE! Division by zero'],
  ['SWITCH({Status}, "Open", 1, "Done", 2, 3)', '2'],
  ['SUBSTITUTE("a-b-c", "-", "+", 2) & MID("hello", 2, 3)', 'a-b+cell'],
])('answers %s', (formula, expected) => {
  expect(answer(formula)).toBe(expected)
})

it.each([
  ['1 +', 'The formula ends too early', 3],
  ['SUM(1', '“)” is missing', 5],
  ['{Price', 'A column name is missing its closing brace', 0],
  ['1 + "a', 'A text is missing its closing quotation mark', 4],
  ['2 2', 'Unexpected “2”', 2],
  ['SUM(Table!C2:C10)', 'Another tab is reached by a relation and a rollup column', 4],
  ['Price * 2', '“Price” is no function', 0],
  ['1 + #REF!', 'A column that the formula used was deleted', 4],
  ['SUM(A1:B9999999)', 'There is no row 9999999', 7],
])('says what is wrong with %s', (formula, message, position) => {
  expect(() => evaluateFormula(formula, properties, rows, 0)).toThrow(
    expect.objectContaining({ message: expect.stringContaining(message), position }),
  )
})

it('ends early what would fill the memory or the stack', () => {
  const long = (times: number) => `1${' + 1'.repeat(times)}`
  expect(answer(long(1900))).toBe('1901')
  expect(() => answer(long(2000))).toThrow('The formula is too long')
  expect(() => answer(`${'('.repeat(250)}1`)).toThrow('nested too deeply')
  expect(answer('SUM(A1:B1048576)')).toBe('60')
  const grown = 'SUBSTITUTE(REPT("a", 99999), "a", REPT("b", 99999))'
  expect(answer(grown)).toBe('#VALUE! The text is too long')
})

it('keeps to the columns of a row in notes, by their exact names', () => {
  const own = [...properties, { id: 'g', name: 'Total', type: 'formula' }]
  const check = (formula: string) => {
    const result = validateDatabaseFormula(formula, own)
    return result.valid || result.error
  }
  expect(check(' ')).toBe('Formula cannot be empty')
  expect(check('IF({Price} > 1, -{Price}, 0)')).toBe(true)
  expect(check('{price}')).toBe('Property not found: price')
  expect(check('ROUND(1 + {Total})')).toBe('Property not found: Total')
  expect(check('B3')).toContain('“B3” is no column')
  expect(check('FOO(1)')).toBe('Unknown function: FOO')
  expect(check('ABS()')).toBe('ABS takes 1 value')

  const result = (formula: string) => evaluateDatabaseFormula(formula, own, rows[0]!)
  expect(result('')).toEqual({ value: null, type: 'text', error: 'Empty formula' })
  expect(result('{Price} / 0')).toEqual({ value: null, type: 'text', error: 'Division by zero' })
  expect(result('{Price} > 1')).toEqual({ value: true, type: 'boolean' })
  expect(result('{Due}')).toEqual({ value: dateFromDay('2024-01-31'), type: 'date' })
  expect(formulaResultText(result('{Price} > 1'))).toBe('Yes')
  expect(formulaResultText(result('{Price} / 40000'))).toBe('0.00025')
  expect(formulaResultText(result('YEAR({Due})'))).toBe('2024')
  expect(formulaResultText(evaluateDatabaseFormula('{Due}', own, rows[1]!))).toBe('—')
})

it('shows a spreadsheet’s results by the kind that the column asks for', () => {
  const shown = (formulaResultType: string, value: number | string) =>
    cellText(
      {
        id: 'x',
        name: 'x',
        type: 'formula',
        options: { formulaResultType, format: 'currency' },
      },
      value,
    )
  expect(shown('number', 1234.5)).toBe('$1,234.50')
  expect(shown('number', 'none')).toBe('none')
  expect(shown('', 1234.5)).toBe('1234.5')
})

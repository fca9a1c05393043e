import { describe, expect, it } from 'vitest'
import { evaluateFormula } from '#lib/databases/formulas.ts'
import { isFormulaError, toText } from '../values.ts'

/** Columns A, B, C … as they are written in the examples. */
function answerOver(...columns: (string | number | null)[][]) {
  const id = (column: number) => String.fromCharCode(97 + column)
  const properties = columns.map((cells, column) => ({
    id: id(column),
    name: `Column ${id(column)}`,
    type:
      typeof cells[0] === 'number' ? 'number' : /^\d{4}-/.test(cells[0] ?? '') ? 'date' : 'text',
    is_title: column === 0,
  }))
  const height = Math.max(...columns.map((cells) => cells.length))
  const rows = Array.from({ length: height }, (_, row) => ({
    id: `row ${row}`,
    data: Object.fromEntries(columns.map((cells, column) => [id(column), cells[row] ?? null])),
  }))
  return (formula: string) => {
    const value = evaluateFormula(formula, properties, rows, 0)
    return isFormulaError(value) ? value.code : toText(value)
  }
}

type Cases = Record<string, string | number>
function answers(name: string, answer: (formula: string) => string, cases: Cases) {
  it.each(Object.entries(cases))(`${name}: %s`, (formula, expected) => {
    const found = answer(formula)
    if (typeof expected === 'string') return expect(found).toBe(expected)
    // Published with as many places as their reader needs.
    const places = String(expected).split('.')[1]?.length ?? 0
    return expect(Number(Number(found).toFixed(places))).toBe(expected)
  })
}

describe('results as other spreadsheets publish them', () => {
  answers('rounding', answerOver([0]), {
    'CEILING(2.5, 1)': 3,
    'CEILING(1.5, 0.1)': 1.5,
    'CEILING(0.234, 0.01)': 0.24,
    'CEILING(2.5, -2)': '#VALUE!',
    'FLOOR(3.7, 2)': 2,
    'FLOOR(1.58, 0.1)': 1.5,
    'FLOOR(0.234, 0.01)': 0.23,
    'MROUND(10, 3)': 9,
    'MROUND(-10, -3)': -9,
    'MROUND(1.3, 0.2)': 1.4,
    'MROUND(5, -2)': '#VALUE!',
    'INT(8.9)': 8,
    'INT(-8.9)': -9,
    'ROUND(2.15, 1)': 2.2,
    'ROUND(2.149, 1)': 2.1,
    'ROUND(-1.475, 2)': -1.48,
    'ROUND(21.5, -1)': 20,
    'ROUND(626.3, -3)': 1000,
    'ROUND(1.98, -1)': 0,
    'ROUND(-50.55, -2)': -100,
    'ROUNDUP(3.2, 0)': 4,
    'ROUNDUP(9.87654, 3)': 9.877,
    'ROUNDUP(-3.14159, 1)': -3.2,
    'ROUNDUP(31415.92654, -2)': 31500,
    'ROUNDDOWN(76.9, 0)': 76,
    'ROUNDDOWN(9.87654, 3)': 9.876,
    'ROUNDDOWN(-3.14159, 1)': -3.1,
    'ROUNDDOWN(31415.92654, -2)': 31400,
    'TRUNC(8.9)': 8,
    'TRUNC(-8.9)': -8,
    'TRUNC(0.45)': 0,
  })

  answers('figures', answerOver([0]), {
    'ABS(-4)': 4,
    'MOD(3, 2)': 1,
    'MOD(-3, 2)': 1,
    'MOD(3, -2)': -1,
    'MOD(-3, -2)': -1,
    'QUOTIENT(5, 2)': 2,
    'QUOTIENT(4.5, 3.1)': 1,
    'QUOTIENT(-10, 3)': -3,
    'POWER(98.6, 3.2)': 2401077.222,
    'POWER(4, 5/4)': 5.656854249,
    'SIGN(-0.00001)': -1,
    'SIGN(4-4)': 0,
    'SQRT(16)': 4,
    'SQRT(-16)': '#VALUE!',
    'EXP(1) - 2': 0.71828183,
    'EXP(2)': 7.3890561,
    'LN(86)': 4.454347296,
    'LN(EXP(3))': 3,
    'LN(0)': '#VALUE!',
    'LOG(10)': 1,
    'LOG(8, 2)': 3,
    'LOG(86, 2.7182818)': 4.4543473,
    'LOG10(86)': 1.934498451,
    'LOG10(1E5)': 5,
    'PI()/2': 1.570796327,
    '-5^2': 25,
    '4^3/2': 32,
    '5%*200': 10,
  })

  answers(
    'samples',
    answerOver([10, 7, 9, 27, 2], [3, 4, 5, 2, 3, 4, 6, 4, 7], [1, 4, 8, 3, 7, 12, 54, 8, 23]),
    {
      'AVERAGE(A1:A5)': 11,
      'AVERAGE(A1:A5, 5)': 10,
      'MIN(A1:A5)': 2,
      'MIN(A1:A5, 0)': 0,
      'MAX(A1:A5, 30)': 30,
      'MEDIAN(1, 2, 3, 4, 5)': 3,
      'MEDIAN(1, 2, 3, 4, 5, 6)': 3.5,
      'SMALL(B1:B9, 4)': 4,
      'SMALL(C1:C9, 2)': 3,
      'LARGE(B1:B9, 3)': 5,
      'LARGE(B1:B9, 10)': '#VALUE!',
      'COUNT(A1:B9)': 14,
      'COUNTA(A1:A9)': 5,
      'COUNTBLANK(A1:A9)': 4,
      'PRODUCT(A1:A3, 2)': 1260,
      'SUM("5", 15, TRUE)': 21,
      'SUMPRODUCT(A1:A3, B1:B3)': 103,
    },
  )
  answers(
    'spread',
    answerOver(
      [1345, 1301, 1368, 1322, 1310, 1370, 1318, 1350, 1303, 1299],
      [1, 3, 2, 4],
      [7, 3.5, 3.5, 1, 2],
    ),
    {
      'STDEV(A1:A10)': 27.46391572,
      'VAR(A1:A10)': 754.2666667,
      'STDEVP(A1:A10)': 26.05455814,
      'VARP(A1:A10)': 678.84,
      'PERCENTILE(B1:B4, 0.3)': 1.9,
      'PERCENTILE(B1:B4, 1.1)': '#VALUE!',
      'RANK(C2, C1:C5, 1)': 3,
      'RANK(C1, C1:C5, 1)': 5,
      'RANK(C2, C1:C5)': 2,
    },
  )

  answers(
    'conditions over fruit',
    answerOver(['apples', 'oranges', 'peaches', 'apples'], [32, 54, 75, 86]),
    {
      'COUNTIF(A1:A4, "apples")': 2,
      'COUNTIF(A1:A4, A3)': 1,
      'COUNTIF(A1:A4, "*")': 4,
      'COUNTIF(A1:A4, "?????es")': 2,
      'COUNTIF(B1:B4, ">55")': 2,
      'COUNTIF(B1:B4, "<>" & B3)': 3,
      'COUNTIF(B1:B4, ">=32") - COUNTIF(B1:B4, "<=53")': 3,
      'COUNTIFS(A1:A4, "apples", B1:B4, ">50")': 1,
    },
  )
  answers(
    'conditions over sales',
    answerOver([100000, 200000, 300000, 400000], [7000, 14000, 21000, 28000], [250000]),
    {
      'SUMIF(A1:A4, ">160000", B1:B4)': 63000,
      'SUMIF(A1:A4, ">160000")': 900000,
      'SUMIF(A1:A4, 300000, B1:B4)': 21000,
      'SUMIF(A1:A4, ">" & C1, B1:B4)': 49000,
      'AVERAGEIF(B1:B4, "<23000")': 14000,
      'AVERAGEIF(A1:A4, "<95000")': '#VALUE!',
      'AVERAGEIF(A1:A4, ">250000", B1:B4)': 24500,
    },
  )
  answers(
    'several conditions',
    answerOver(
      [5, 4, 15, 3, 22, 12, 10, 33],
      ['Apples', 'Apples', 'Artichokes', 'Artichokes', 'Bananas', 'Bananas', 'Carrots', 'Carrots'],
      ['Tom', 'Sarah', 'Tom', 'Sarah', 'Tom', 'Sarah', 'Tom', 'Sarah'],
    ),
    {
      'SUMIFS(A1:A8, B1:B8, "=A*", C1:C8, "Tom")': 20,
      'SUMIFS(A1:A8, B1:B8, "<>Bananas", C1:C8, "Tom")': 30,
      'AVERAGEIFS(A1:A8, C1:C8, "Sarah", A1:A8, ">3")': 16.33,
      'MAXIFS(A1:A8, B1:B8, "A*")': 15,
      'MINIFS(A1:A8, C1:C8, "Sarah")': 3,
      'MAXIFS(A1:A8, B1:B8, "Plums")': 0,
    },
  )

  answers('loans and savings', answerOver([-70000, 12000, 15000, 18000, 21000, 26000]), {
    'PMT(8%/12, 10, 10000)': -1037.03,
    'PMT(8%/12, 10, 10000, 0, 1)': -1030.16,
    'PMT(6%/12, 18*12, 0, 50000)': -129.08,
    'PMT(0, 10, 1000)': -100,
    'IPMT(10%/12, 1, 36, 8000)': -66.67,
    'PPMT(10%/12, 1, 24, 2000)': -75.62,
    'PPMT(8%, 10, 10, 200000)': -27598.05,
    'NPER(12%/12, -100, -1000, 10000, 1)': 59.6738657,
    'NPER(12%/12, -100, -1000)': -9.57859404,
    'RATE(4*12, -200, 8000)': 0.0077015,
    'SLN(30000, 7500, 10)': 2250,
    'PV(8%/12, 12*20, 500, , 0)': -59777.15,
    'FV(6%/12, 10, -200, -500, 1)': 2581.4,
    'FV(12%/12, 12, -1000)': 12682.5,
    'FV(11%/12, 35, -2000, , 1)': 82846.25,
    'FV(6%/12, 12, -100, -1000, 1)': 2301.4,
    'NPV(10%, -10000, 3000, 4200, 6800)': 1188.44,
    'NPV(8%, 8000, 9200, 10000, 12000, 14500) - 40000': 1922.06,
    'IRR(A1:A5)': -0.021,
    'IRR(A1:A6)': 0.087,
    'IRR(A1:A3, -10%)': -0.444,
  })

  answers(
    'dated amounts and quarters',
    answerOver(
      [-10000, 2750, 4250, 3250, 2750],
      ['2008-01-01', '2008-03-01', '2008-10-30', '2009-02-15', '2009-04-01'],
      [1, 2, 4, 7, 8, 9, 10, 12],
      [3, 2, 4, 5, 6],
      [9, 7, 12, 15, 17],
    ),
    {
      'XNPV(0.09, A1:A5, B1:B5)': 2086.65,
      'XIRR(A1:A5, B1:B5)': 0.37336,
      'XIRR(A2:A5, B2:B5)': '#VALUE!',
      'QUARTILE(C1:C8, 1)': 3.5,
      'CORREL(D1:D5, E1:E5)': 0.997054,
      'MODE(5.6, 4, 4, 3, 2, 4)': 4,
      'MODE(1, 2)': '#VALUE!',
    },
  )

  answers('texts', answerOver([0]), {
    'EXACT("Word", "word")': 'FALSE',
    'FIND("M", "Miriam McGovern", 3)': 8,
    'FIND("m", "Miriam McGovern")': 6,
    'FIND("", "abc")': 1,
    'FIND("x", "abc")': '#VALUE!',
    'SEARCH("e", "Statements", 6)': 7,
    'SEARCH("margin", "Profit Margin")': 8,
    'CHAR(65)': 'A',
    'LEFT("Sweden")': 'S',
    'RIGHT("Sale Price", 5)': 'Price',
    'RIGHT("Stock", 0)': '',
    'MID("Fluid Flow", 7, 20)': 'Flow',
    'MID("Fluid Flow", 20, 5)': '',
    'LEN("     One   ")': 11,
    'PROPER("2-way street")': '2-Way Street',
    'PROPER("76BudGet")': '76Budget',
    'REPLACE("abcdefghijk", 6, 5, "*")': 'abcde*k',
    'REPLACE("2009", 3, 2, "10")': '2010',
    'REPLACE("123456", 1, 3, "@")': '@456',
    'REPT("*-", 3)': '*-*-*-',
    'SUBSTITUTE("Quarter 1, 2008", "1", "2", 1)': 'Quarter 2, 2008',
    'SUBSTITUTE("Quarter 1, 2011", "1", "2", 3)': 'Quarter 1, 2012',
    'TRIM("  First   Quarter ")': 'First Quarter',
    'TEXTJOIN(", ", TRUE, "a", "", "b")': 'a, b',
    'TEXTJOIN(", ", FALSE, "a", "", "b")': 'a, , b',
    'VALUE("$1,000")': 1000,
    'VALUE("25%")': 0.25,
    'VALUE("16:48:00") - VALUE("12:00:00")': 0.2,
    'VALUE("ten")': '#VALUE!',
  })

  answers('patterns', answerOver([0]), {
    'TEXT(1234.567, "$#,##0.00")': '$1,234.57',
    'TEXT(0.285, "0.0%")': '28.5%',
    'TEXT(4.34, "# ?/?")': '4 1/3',
    'TRIM(TEXT(0.34, "# ?/?"))': '1/3',
    'TEXT(5, "# ?/?")': '5    ',
    'TEXT(5.25, "# ??/??")': '5  1/4 ',
    'TEXT(0.99, "# ?/?")': '1    ',
    'TEXT(2.375, "# ?/16")': '2 6/16',
    'TEXT(-1.5, "?/?")': '-3/2',
    'TEXT(12200000, "0.00E+00")': '1.22E+07',
    'TEXT(12345, "##0.0E+0")': '12.3E+3',
    'TEXT(1234567898, "[<=9999999]###-####;(###) ###-####")': '(123) 456-7898',
    'TEXT(5551234, "[<=9999999]###-####;(###) ###-####")': '555-1234',
    'TEXT(1234, "0000000")': '0001234',
    'TEXT(1.005, "0.00")': '1.01',
    'TEXT(0.5, "#.##")': '.5',
    'TEXT(1234.5, "_(#,##0.00_);_((#,##0.00)")': ' 1,234.50 ',
    'TEXT(-3, "[Red]0.0;[Red](0.0)")': '(3.0)',
    'TEXT(12.5, "General")': '12.5',
    'TEXT(7, "0"" m²""")': '7 m²',
    'TEXT("Ann", "0;0;0;""Dear ""@")': 'Dear Ann',
    'TEXT(DATE(2012, 3, 14), "dddd, mmmm dd")': 'Wednesday, March 14',
    'TEXT(DATE(2012, 3, 14), "[$-409]mmmmm yy")': 'M 12',
    'TEXT("13:29", "h:mm AM/PM")': '1:29 PM',
    'TEXT(1234.567, "h:mm:ss") & " " & SECOND(1234.567)': '13:36:29 29',
  })

  answers(
    'days',
    answerOver(
      ['2012-11-22', '2012-12-04', '2013-01-21'],
      ['2008-11-26', '2008-12-04', '2009-01-21'],
    ),
    {
      'DATE(2008, 1, 35)': '2008-02-04',
      'DATE(2008, 14, 2)': '2009-02-02',
      'DATE(2008, -3, 2)': '2007-09-02',
      'DATE(2008, 1, -15)': '2007-12-16',
      'DATEVALUE("2011-08-22") * 1': 40777,
      'DATEDIF("2001-01-01", "2003-01-01", "Y")': 2,
      'DATEDIF("2001-06-01", "2002-08-15", "D")': 440,
      'DATEDIF("2001-06-01", "2002-08-15", "YD")': 75,
      'DAYS("2021-12-31", "2021-01-01")': 364,
      'EDATE("2011-01-15", -1)': '2010-12-15',
      'EOMONTH("2011-01-01", -3)': '2010-10-31',
      'TIME(12, 0, 0)': 0.5,
      'TIME(16, 48, 10)': 0.7001157,
      'HOUR(0.75)': 18,
      'HOUR("2011-07-18 07:45")': 7,
      'MINUTE("12:45:00 PM")': 45,
      'SECOND("4:48:18 PM")': 18,
      'ISOWEEKNUM("2012-03-09")': 10,
      'WEEKNUM("2012-03-09")': 10,
      'WEEKNUM("2012-03-09", 2)': 11,
      'WEEKDAY("2008-02-14")': 5,
      'WEEKDAY("2008-02-14", 2)': 4,
      'WEEKDAY("2008-02-14", 3)': 3,
      'NETWORKDAYS("2012-10-01", "2013-03-01")': 110,
      'NETWORKDAYS("2012-10-01", "2013-03-01", A1)': 109,
      'NETWORKDAYS("2012-10-01", "2013-03-01", A1:A3)': 107,
      'WORKDAY("2008-10-01", 151)': '2009-04-30',
      'WORKDAY("2008-10-01", 151, B1:B3)': '2009-05-05',
    },
  )

  answers('lookups', answerOver(['Bananas', 'Oranges', 'Apples', 'Pears'], [25, 38, 40, 41]), {
    'MATCH(39, B1:B4, 1)': 2,
    'MATCH(41, B1:B4, 0)': 4,
    'INDEX(A1:B4, 2, 2)': 38,
    'INDEX(A1:A4, MATCH(40, B1:B4, 0))': 'Apples',
    'VLOOKUP("Pears", A1:B4, 2, FALSE)': 41,
    'XLOOKUP("Plums", A1:A4, B1:B4, 0)': 0,
    'ROWS(A1:B4) * COLUMNS(A1:B4)': 8,
  })

  answers('conditions', answerOver(['', 'x'], [50, 19]), {
    'IF(B1 <= 100, "Within budget", "Over budget")': 'Within budget',
    'IFS(B2 > 89, "A", B2 > 79, "B", TRUE, "F")': 'F',
    'IFS(B2 > 89, "A")': '#N/A',
    'CHOOSE(2, "1st", "2nd")': '2nd',
    'CHOOSE(3, "1st", "2nd")': '#VALUE!',
    'SWITCH(9, 1, "one", 7, "seven")': '#N/A',
    'AND(1 < B1, B1 < 100)': 'TRUE',
    'XOR(3 > 0, 2 < 9)': 'FALSE',
    'XOR(3 > 12, 4 < 6)': 'TRUE',
    'NOT(B1 > 100)': 'TRUE',
    'IFERROR(B1 / 0, "none")': 'none',
    'ISNUMBER(B1) & ISTEXT(A2) & ISBLANK(A3) & ISNA(NA())': 'TRUETRUETRUETRUE',
    'ISERROR(1 / 0) & ISLOGICAL(FALSE)': 'TRUETRUE',
  })
})

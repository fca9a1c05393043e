import type { FunctionName } from './functions/index.ts'
import type { Vocabulary } from './tokenize.ts'

export interface FunctionHelp {
  name: string
  /** What stands between its brackets; what may be left out is in square ones. */
  takes: string
  about: string
}

type Guide = Partial<Record<FunctionName, readonly [takes: string, about: string]>>

/** They answer for one row as well as for many cells. */
const everywhere = {
  IF: ['condition, then, [otherwise]', 'One value or another, by a condition'],
  IFS: ['condition, value, …', 'The value after the first condition that holds'],
  SWITCH: ['value, case, result, …, [otherwise]', 'The result of the case that equals the value'],
  CHOOSE: ['number, first, second, …', 'The value at that place'],
  IFERROR: ['value, instead', 'Another value where the first one is an error'],
  IFNA: ['value, instead', 'Another value where a lookup finds nothing'],
  AND: ['condition, …', 'Whether all conditions hold'],
  OR: ['condition, …', 'Whether any condition holds'],
  XOR: ['condition, …', 'Whether an odd number of conditions holds'],
  NOT: ['condition', 'The opposite'],
  ISBLANK: ['value', 'Whether there is no value'],
  ISNUMBER: ['value', 'Whether it is a number or a date'],
  ISTEXT: ['value', 'Whether it is a text'],
  ISLOGICAL: ['value', 'Whether it is true or false'],
  ISERROR: ['value', 'Whether it is an error'],
  ISNA: ['value', 'Whether a lookup found nothing'],
  TRUE: ['', 'True'],
  FALSE: ['', 'False'],
  NA: ['', 'The error that says “not available”'],

  SUM: ['number, …', 'All numbers together'],
  AVERAGE: ['number, …', 'The mean of the numbers'],
  MEDIAN: ['number, …', 'The number in the middle'],
  MIN: ['number, …', 'The smallest number or earliest date'],
  MAX: ['number, …', 'The largest number or latest date'],
  PRODUCT: ['number, …', 'All numbers multiplied'],
  COUNT: ['value, …', 'How many are numbers or dates'],
  COUNTA: ['value, …', 'How many are filled'],
  COUNTBLANK: ['value, …', 'How many are empty'],
  ROUND: ['number, [places]', 'Rounded to so many decimal places'],
  ROUNDUP: ['number, [places]', 'Rounded away from zero'],
  ROUNDDOWN: ['number, [places]', 'Rounded towards zero'],
  TRUNC: ['number, [places]', 'Without the further decimal places'],
  INT: ['number', 'The whole number below'],
  CEILING: ['number, [step]', 'The next multiple of the step above'],
  FLOOR: ['number, [step]', 'The next multiple of the step below'],
  ABS: ['number', 'Without its sign'],
  SIGN: ['number', '1, 0 or -1'],
  MROUND: ['number, step', 'The nearest multiple of the step'],
  MOD: ['number, divisor', 'What is left after a division'],
  QUOTIENT: ['number, divisor', 'The whole part of a division'],
  POWER: ['number, exponent', 'A number raised to a power'],
  SQRT: ['number', 'The square root'],
  EXP: ['number', 'e raised to a power'],
  LN: ['number', 'The natural logarithm'],
  LOG: ['number, [base]', 'The logarithm, to base 10 unless another is given'],
  LOG10: ['number', 'The logarithm to base 10'],
  PI: ['', '3.14159…'],
  STDEV: ['number, …', 'The standard deviation of a sample'],
  VAR: ['number, …', 'The variance of a sample'],
  STDEVP: ['number, …', 'The standard deviation of all there are'],
  VARP: ['number, …', 'The variance of all there are'],
  MODE: ['number, …', 'The most frequent number'],
  PMT: ['rate, periods, loan, [left over], [early]', 'What is paid back in each period'],
  IPMT: ['rate, period, periods, loan, [left over], [early]', 'The interest in one payment'],
  PPMT: ['rate, period, periods, loan, [left over], [early]', 'What one payment pays back'],
  NPER: ['rate, payment, loan, [left over], [early]', 'How many payments it takes'],
  RATE: ['periods, payment, loan, [left over], [early]', 'The interest rate of each period'],
  SLN: ['cost, value left, periods', 'What is written off in each period'],
  PV: ['rate, periods, payment, [future], [early]', 'What later payments are worth today'],
  FV: ['rate, periods, payment, [present], [early]', 'What savings come to in the end'],

  CONCAT: ['text, …', 'All texts joined'],
  CONCATENATE: ['text, …', 'All texts joined'],
  TEXTJOIN: ['between, skip empty, text, …', 'All texts joined with something between them'],
  CHAR: ['number', 'The sign with that code; 10 begins a new line'],
  LEN: ['text', 'How many letters it has'],
  LEFT: ['text, [count]', 'Its first letters'],
  RIGHT: ['text, [count]', 'Its last letters'],
  MID: ['text, start, count', 'Letters from its middle'],
  UPPER: ['text', 'In capital letters'],
  LOWER: ['text', 'In small letters'],
  PROPER: ['text', 'Each word with a capital letter'],
  TRIM: ['text', 'Without spare blanks'],
  SUBSTITUTE: ['text, old, new, [which]', 'With one text in place of another'],
  REPLACE: ['text, start, count, new', 'With other letters at a place'],
  FIND: ['wanted, text, [start]', 'Where a text stands in another'],
  SEARCH: ['wanted, text, [start]', 'The same, whatever the letter case'],
  REPT: ['text, times', 'Repeated'],
  EXACT: ['text, text', 'Whether both are the same, letter case included'],
  VALUE: ['text', 'The number that a text shows'],
  TEXT: ['value, pattern', 'Written by a pattern, such as "0.00" or "d mmm yyyy"'],

  TODAY: ['', 'The current day'],
  NOW: ['', 'The current day and time'],
  DATE: ['year, month, day', 'That day'],
  TIME: ['hour, minute, second', 'That time as a share of the day'],
  DATEVALUE: ['text', 'The day that a text shows'],
  YEAR: ['date', 'Its year'],
  MONTH: ['date', 'Its month, from 1 to 12'],
  DAY: ['date', 'Its day of the month'],
  HOUR: ['date', 'Its hour'],
  MINUTE: ['date', 'Its minute'],
  SECOND: ['date', 'Its second'],
  WEEKDAY: ['date, [counting]', 'Its day of the week, from Sunday (1), or with 2 from Monday'],
  WEEKNUM: ['date, [counting]', 'Its week, counted from 1 January; with 2 weeks begin on Monday'],
  ISOWEEKNUM: ['date', 'Its calendar week, as Europe counts'],
  DAYS: ['end, start', 'How many days lie between'],
  DATEDIF: ['start, end, unit', 'Whole days ("D"), months ("M") or years ("Y") between'],
  EDATE: ['date, months', 'The same day some months later'],
  EOMONTH: ['date, months', 'The last day of the month some months later'],
  WORKDAY: ['start, days, [holidays]', 'The day after so many working days'],
  NETWORKDAYS: ['start, end, [holidays]', 'How many working days there are'],
} satisfies Guide

/** They need ranges, which only spreadsheets have. */
const inSheets = {
  XLOOKUP: ['value, where, result, [otherwise]', 'What stands beside a value, on either side'],
  VLOOKUP: ['value, range, column, [near]', 'Finds a row by its first column'],
  HLOOKUP: ['value, range, row', 'Finds a column by its first row'],
  INDEX: ['range, row, [column]', 'The value at a place'],
  MATCH: ['value, range, [kind]', 'The place of a value; with 0 the exact one'],
  ROW: ['', 'The number of this row'],
  ROWS: ['range', 'How many rows it has'],
  COLUMNS: ['range', 'How many columns it has'],
  COUNTIF: ['range, criterion', 'How many cells meet a criterion, such as ">10" or "A*"'],
  COUNTIFS: ['range, criterion, …', 'How many rows meet all criteria'],
  SUMIF: ['range, criterion, [sum range]', 'The sum of what meets a criterion'],
  SUMIFS: ['sum range, range, criterion, …', 'The sum of what meets all criteria'],
  AVERAGEIF: ['range, criterion, [average range]', 'The mean of what meets a criterion'],
  AVERAGEIFS: ['average range, range, criterion, …', 'The mean of what meets all criteria'],
  MINIFS: ['min range, range, criterion, …', 'The smallest that meets all criteria'],
  MAXIFS: ['max range, range, criterion, …', 'The largest that meets all criteria'],
  SUMPRODUCT: ['range, …', 'Ranges multiplied cell by cell, then summed'],
  LARGE: ['range, place', 'The largest number, the second largest …'],
  SMALL: ['range, place', 'The smallest number, the second smallest …'],
  RANK: ['number, range, [ascending]', 'The place of a number among others'],
  PERCENTILE: ['range, share', 'The number below which that share lies'],
  QUARTILE: ['range, quarter', 'The number below which so many quarters lie'],
  CORREL: ['range, range', 'How closely two columns go together, from -1 to 1'],
  XNPV: ['rate, amounts, days', 'What amounts of certain days are worth on the first'],
  XIRR: ['amounts, days', 'The yearly rate that amounts of certain days earn'],
  NPV: ['rate, amount, …', 'What amounts at the end of each period are worth today'],
  IRR: ['range', 'The rate that an investment earns'],
} satisfies Guide

/** Typed in full: no function goes without its help. */
const all: Required<Guide> = { ...everywhere, ...inSheets }

const list = (guide: Guide): FunctionHelp[] =>
  Object.entries(guide).map(([name, [takes, about]]) => ({ name, takes, about }))

/** What a formula editor offers, the most used of each kind first. */
export const functionGuide: Readonly<Record<Vocabulary, readonly FunctionHelp[]>> = {
  notes: list(everywhere),
  sheet: list(all),
}

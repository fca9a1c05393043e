/*
 * Checks payroll arithmetic against figures worked out by hand, from the deductions of one country
 * up to a finished payslip. Several tests are tables of input and expected result run through one
 * loop, with zero facts and a January that a case overrides in part. The tests about a tax year
 * keep a running `earlier` total outside the call and add each slip to it afterwards, so their
 * months have to run in order. Later tests turn to days without pay, to matching people of HR with
 * payroll's own rows, and to the totals of a payslip.
 */
import { expect, it } from 'vitest'
import { addDays, addMonths } from '../day.ts'
import { computePayrollDeductions } from './computePayrollDeductions.ts'
import { daysWithin, daysWithoutPay, leaveAround, unpaidDaysIn } from './leave.ts'
import { type PayFacts, type PayPeriod, workOutLine } from './payLine.ts'
import { payslipOf } from './payslip.ts'
import { type HrEmployee, mergeEmployees, type OwnEmployee, peopleById } from './people.ts'
import { periodPay } from './periodPay.ts'
import { taxTableNotes } from './taxTables.ts'

/**
 * The country is left out so that each case adds its own. The date of payment picks the tax year,
 * and the end of May 2026 lies in 2026 both for a calendar year and for one that begins in April.
 */
const january: Omit<PayPeriod, 'country'> = {
  pay_frequency: 'monthly',
  pay_period_start: '2026-01-01',
  pay_period_end: '2026-01-31',
  payment_date: '2026-05-31',
}
/**
 * All zeros, so that a case names just the facts it is about and whatever it leaves out adds
 * nothing to gross or net pay.
 */
const facts: PayFacts = {
  base_salary: 0,
  unpaid_days: 0,
  bonus: 0,
  overtime_pay: 0,
  untaxed_pay: 0,
  other_deductions: 0,
  state_code: null,
}

it('works out a month of pay in each country as one does by hand, leave without pay taken off', () => {
  // The Emirates case has no deductions, so net equals gross: 9,300 less 3 of 31 days is 8,400.
  // The Saudi case keeps the other amounts apart: 12,400 less 2,400 is 10,000, 9% of that is 900,
  // and 10,000 + 250 − 100 − 900 gives 9,250. The employer's 900 isn't taken off.
  const cases: [country: string, facts: Partial<PayFacts>, expected: object][] = [
    [
      // 6,200 less 2 of 31 days is 5,800, or 69,600 a year. Tax: 10% of 12,400, 12% of 38,000, 22% of 3,100.
      'US',
      { base_salary: 6200, unpaid_days: 2, state_code: 'PA' },
      {
        unpaid_pay: 400,
        gross_pay: 5800,
        federal_tax: 540.17,
        state_tax: 178.06,
        social_security: 359.6,
        medicare: 84.1,
        net_pay: 4638.07,
        source: 'engine:US+state-default:PA',
      },
    ],
    [
      // 155,000 less 1 of 31 days is 150,000, or 18 lakh a year: 17.25 lakh after the standard deduction.
      // 20,000 + 40,000 + 60,000 + 25,000 = 145,000, and 4% cess.
      'IN',
      { base_salary: 155_000, unpaid_days: 1 },
      {
        gross_pay: 150_000,
        federal_tax: 12_566.67,
        pf_employee: 1800,
        pf_employer: 1800,
        esi_employee: 0,
        professional_tax: 200,
        net_pay: 135_433.33,
      },
    ],
    [
      // 3,100 less half a day, with a bonus of 1,950: 5,000 or 60,000 a year. 20% of 37,700, 40% of 9,730.
      'UK',
      { base_salary: 3100, unpaid_days: 0.5, bonus: 1950 },
      {
        unpaid_pay: 50,
        gross_pay: 5000,
        federal_tax: 952.67,
        social_security: 267.55,
        net_pay: 3779.78,
      },
    ],
    [
      'AE',
      { base_salary: 9300, unpaid_days: 3 },
      { unpaid_pay: 900, gross_pay: 8400, net_pay: 8400 },
    ],
    [
      'SA',
      { base_salary: 12_400, unpaid_days: 6, other_deductions: 100, untaxed_pay: 250 },
      { gross_pay: 10_000, gosi_employee: 900, gosi_employer: 900, net_pay: 9250 },
    ],
  ]
  for (const [country, given, expected] of cases) {
    // The empty list of tables leaves the built-in rates to apply.
    const line = workOutLine({ ...facts, ...given }, { ...january, country }, [])
    // Only the figures that a case names are compared. The country is the message, so a failure
    // says which case it was.
    expect(line, country).toMatchObject(expected)
  }
})

it('keeps to the limits at which deductions begin and end', () => {
  // `more` is spread last, so a case can replace the 12 periods as well as add facts.
  const monthly = (country: string, gross_pay: number, more: object = {}) =>
    computePayrollDeductions({ country, gross_pay, pay_periods_per_year: 12, ...more })
  // Pairs a hundredth apart pin down which side of a limit still counts: at 21,000 ESI takes 0.75%
  // and 3.25%, just above it nothing. For 107,250 a month the year is 1,287,000, or 1,212,000
  // after the deduction of 75,000; the 12,000 above 12 lakh with 4% cess are 12,480, a twelfth of
  // which is 1,040. GB and uk both mean UK, an empty country means US, and a country without rules
  // takes nothing off.
  const cases: [actual: ReturnType<typeof monthly>, expected: object][] = [
    [monthly('IN', 21_000), { esi_employee: 157.5, esi_employer: 682.5 }],
    [monthly('IN', 21_000.01), { esi_employee: 0, esi_employer: 0 }],
    [monthly('IN', 15_000), { pf_employee: 1800, professional_tax: 150 }],
    [monthly('IN', 15_000.01), { pf_employee: 1800, professional_tax: 200 }],
    [monthly('IN', 10_000), { professional_tax: 0 }],
    // Just above the free 12.75 lakh, no more tax than was earned above it, and the cess on that.
    [monthly('IN', 106_250), { federal_tax: 0 }],
    [monthly('IN', 107_250), { federal_tax: 1040 }],
    [monthly('GB', 1047.5), { social_security: 0, federal_tax: 0, source: 'engine:UK' }],
    // Without any allowance left: 20% of 37,700, 40% of 87,440, 45% above.
    [monthly('uk', 12_500), { federal_tax: 4475.25 }],
    // 6.2% of 184,500 a year, and 0.9% more for Medicare above 200,000.
    [monthly('us', 20_000), { social_security: 953.25, medicare: 320 }],
    [monthly('US', 1000, { state_code: 'ZZ' }), { state_tax: 0, source: 'engine:US' }],
    [monthly('', 1000), { source: 'engine:US' }],
    [monthly('DE', 1000), { total_deductions: 0, net_pay: 1000, source: 'engine:DE' }],
  ]
  for (const [actual, expected] of cases) expect(actual).toMatchObject(expected)
  // With no periods in a year there is nothing to divide a yearly tax by, so the call has to throw
  // instead of returning Infinity or NaN.
  expect(() => monthly('US', 1, { pay_periods_per_year: 0 })).toThrow('pay periods')
})

it('reaches the limits of a year by what was paid in it, and takes a bonus’s tax back in the months after', () => {
  // Runs the months of one tax year in order and returns their slips. `more` is spread after the
  // payment date, so it can move a month elsewhere in the year.
  const year = (country: string, pays: number[], more: object = {}) => {
    const earlier = { gross_pay: 0, federal_tax: 0, share_of_year: 0 }
    return pays.map((gross_pay, at) => {
      const payment_date = addMonths('2026-04-30', at)
      // A copy, so that a slip gets the totals as they stood before it, whatever is added to them
      // later.
      const given = { country, gross_pay, pay_periods_per_year: 12, earlier: { ...earlier } }
      const slip = computePayrollDeductions({ ...given, payment_date, ...more })
      // Added only once the slip is worked out. Before that, the month's own pay would count
      // twice, as earlier and as current.
      earlier.gross_pay += gross_pay
      earlier.federal_tax += slip.federal_tax
      earlier.share_of_year += 1 / 12
      return slip
    })
  }
  // 6.2% of all that comes until 184,500 are reached; 0.9% more for Medicare on what lies above 200,000.
  const american = year('US', [60_150, 100_000, 50_000, 10_000])
  // The first two months come to 160,150, which leaves 24,350 below the limit: 6.2% of it is
  // 1,509.70, and the fourth month pays nothing.
  expect(american.map(({ social_security }) => social_security)).toEqual([3729.3, 6200, 1509.7, 0])
  // The third month brings the year to 210,150, so it pays 1.45% of 50,000 and 0.9% of the 10,150
  // above the limit: 725 + 91.35.
  expect(american.map(({ medicare }) => medicare)).toEqual([872.18, 1450, 816.35, 235])

  // A British year of 12 × 1,500 and a bonus of 15,500 in April: 20% of 20,930.
  const british = year('UK', [17_000, ...Array(11).fill(1500)])
  // April's bonus is taxed as if such pay went on, so by May more has been withheld than is due so
  // far, and the difference comes back as a negative tax.
  expect(british[1]!.federal_tax).toBeLessThan(0)
  const taxed = british.reduce((total, { federal_tax }) => total + federal_tax, 0)
  // Each month is rounded to the cent, so the sum may be a few cents off; one decimal allows for
  // less than 0.05.
  expect(taxed).toBeCloseTo(20_930 * 0.2, 1)

  // An Indian year of 12 × 150,000 and a bonus of 300,000 in October: the tax on 2,100,000, and no more in one month
  // than its share. Whoever comes in January has three months' pay, which is free.
  const taxed21 = year('IN', [...Array(6).fill(150_000), 450_000, ...Array(5).fill(150_000)], {
    regular_pay: 150_000,
  }).map(({ federal_tax }) => federal_tax)
  // One period a year makes the pay the whole year's, which gives the yearly tax that the twelve
  // months have to add up to.
  const inOneGo = { country: 'IN', gross_pay: 2_100_000, pay_periods_per_year: 1 }
  expect(taxed21.reduce((total, tax) => total + tax, 0)).toBeCloseTo(
    computePayrollDeductions(inOneGo).federal_tax,
    1,
  )
  // The same tax as for a steady 150,000 a month: a bonus in October must not show in April.
  expect(taxed21[0]).toBe(12_566.67)
  // From October on 1,200,000 is still to be paid, 450,000 of it in October and 150,000 in
  // November, so October bears three times November's tax.
  expect(taxed21[6]! / taxed21[7]!).toBeCloseTo(3)
  const january = { payment_date: '2027-01-31', regular_pay: 300_000 }
  // Only the hire date differs between the two calls. Three months' pay is 900,000, below the
  // limit, while someone here since 2020 must be reckoned with the months before January too,
  // although `earlier` is empty for both.
  const first = (hire_date: string) => year('IN', [300_000], { ...january, hire_date })[0]!
  expect(first('2027-01-04').federal_tax).toBe(0)
  expect(first('2020-01-04').federal_tax).toBeGreaterThan(50_000)

  // Saudi insurance has a limit for each month, and other rates for foreigners.
  const saudi = (is_citizen: boolean) =>
    year('SA', [10_000, 60_000], { is_citizen }).map((slip) => [
      slip.gosi_employee,
      slip.gosi_employer,
    ])
  // 9.75% and 11.75% of the pay, with 60,000 counted as 45,000. The 10,000 of the month before use
  // up nothing of that limit.
  expect(saudi(true)).toEqual([
    [975, 1175],
    [4387.5, 5287.5],
  ])
  // Foreigners pay nothing themselves; the employer pays 2%, up to the same 45,000.
  expect(saudi(false)).toEqual([
    [0, 200],
    [0, 900],
  ])
})

it('expects pay until somebody’s last day, and none after it, for Indian income tax', () => {
  const earlier = { gross_pay: 0, federal_tax: 0, share_of_year: 0 }
  // Works out one month and adds it to `earlier`, so the calls must follow the calendar. `days` is
  // the month's last day and also ends the date, so it needs two digits.
  const taxIn = (month: string, days: number, more: Partial<PayFacts> = {}) => {
    const [pay_period_start, pay_period_end] = [`2026-${month}-01`, `2026-${month}-${days}`]
    const slip = workOutLine(
      { ...facts, base_salary: 300_000, ...more },
      {
        ...{ country: 'IN', pay_frequency: 'monthly', pay_period_start, pay_period_end },
        payment_date: pay_period_end,
      },
      [],
      { earlier: { ...earlier }, hire_date: '2020-01-01', last_day: '2026-06-15' },
    )
    earlier.gross_pay += slip.gross_pay
    earlier.federal_tax += slip.federal_tax
    earlier.share_of_year += 1 / 12
    return slip.federal_tax
  }
  // The tax on a whole year's pay, taken in one period.
  const taxOn = (gross_pay: number) =>
    computePayrollDeductions({ country: 'IN', gross_pay, pay_periods_per_year: 1 }).federal_tax
  // Two and a half months' pay, with a bonus of 1,000,000 in the first.
  const taxes = [taxIn('04', 30, { bonus: 1_000_000 }), taxIn('05', 31)]
  // Half of June is unpaid, so it brings 150,000. April could foresee this from the last day:
  // 1,300,000 paid, then one and a half months of 300,000, which is 1,750,000.
  taxes.push(taxIn('06', 30, { unpaid_days: 15 }))
  const whole = taxOn(1_750_000)
  // Scaled so that the whole tax is 1,750, the months' taxes read as their pay in thousands: each
  // bears its share of the tax.
  expect(taxes.map((tax) => Math.round((tax / whole) * 1750))).toEqual([1300, 300, 150])
  // What comes after the last day is all that comes.
  const late = taxIn('09', 30, { unpaid_days: 30, bonus: 100_000 })
  // The salary is still 300,000 but wholly unpaid, so only the bonus counts. Its tax is what it
  // adds to the year's, with no further months expected.
  expect(late).toBeCloseTo(taxOn(1_850_000) - whole, 1)
})

it('uses the company’s own table of the year before the built-in one, and says whose year counts', () => {
  // `more` is spread last, so that a table can change its kind and replace the flat rate with
  // brackets.
  const table = (year: number, rate: number, more: object = {}) => ({
    country: 'US',
    kind: 'federal_income',
    year,
    flat_rate: rate,
    ...more,
  })
  // The years are out of order on purpose of the check: neither the first, the last nor the newest
  // federal table is the one for 2027.
  const own = [
    table(2026, 0.1),
    table(2028, 0.3),
    table(2027, 0.2),
    {
      ...table(2027, 0),
      kind: 'state_income',
      state_code: 'CA',
      flat_rate: null,
      brackets: [{ above: 12_000, rate: 0.1 }],
    },
  ]
  const pay = {
    pay_periods_per_year: 12,
    gross_pay: 2000,
    state_code: 'ca',
    payment_date: '2027-01-31',
  }
  // 2,000 a month is 24,000 a year: 20% is 4,800, or 400 a month, and 10% of the 12,000 above the
  // bracket's start is 1,200, or 100 a month. The state is found although it is written in small
  // letters.
  expect(computePayrollDeductions(pay, own)).toMatchObject({
    federal_tax: 400,
    state_tax: 100,
    source: 'engine:US',
  })
  expect(taxTableNotes('US', '2026-12-31', [])).toEqual([])
  // The company's 2027 table covers the income tax, so only the contributions still rest on 2026.
  expect(taxTableNotes('US', '2027-01-31', own)).toEqual([
    expect.stringMatching(/^Social Security, Medicare: .*2026.*2027/),
  ])
  // The British year ends in April.
  expect(taxTableNotes('UK', '2027-04-05', [])).toEqual([])
  expect(taxTableNotes('UK', '2027-04-06', [])).toHaveLength(1)
})

it('shares out a leave over the months that it lies in, and counts no day twice', () => {
  const leave = {
    employee_id: 'a',
    start_date: '2027-01-25',
    end_date: '2027-02-05',
    days: 8.5,
    unpaid: true,
  }
  // The paid copy and the one of employee b must add nothing to a's unpaid days.
  const records = [leave, { ...leave, unpaid: false }, { ...leave, employee_id: 'b' }]
  const january = unpaidDaysIn(records, 'a', '2027-01-01', '2027-01-31')
  const february = unpaidDaysIn(records, 'a', '2027-02-01', '2027-02-28')
  // Both months hold five weekdays of the leave. The days are used up from its start, so January
  // gets 5 and February the 3.5 that remain, not 4.25 each.
  expect([january, february, january + february]).toEqual([5, 3.5, 8.5])
  expect(unpaidDaysIn(records, 'a', '2027-03-01', '2027-03-31')).toBe(0)
  // Over New Year, which is a Friday: four working days in December, five in January. With weekends, each day counts.
  const holidays = { start_date: '2026-12-28', end_date: '2027-01-08' }
  const inJanuary = (days: number) => daysWithin({ ...holidays, days }, '2027-01-01', '2027-01-31')
  expect([inJanuary(9), inJanuary(12)]).toEqual([5, 8])
  // Ill from Wednesday to Friday of the first week: Monday, Tuesday and the second week stay.
  const ill = { start_date: '2026-12-30', end_date: '2027-01-01' }
  // The ten days are weekdays, three of which go to the illness. The second part begins on a
  // Saturday, which adds nothing to its five.
  expect(leaveAround({ ...holidays, days: 10 }, ill)).toEqual([
    { start_date: '2026-12-28', end_date: '2026-12-29', days: 2 },
    { start_date: '2027-01-02', end_date: '2027-01-08', days: 5 },
  ])
})

it('pays whoever comes or goes in mid-month for the days between', () => {
  const leave = { employee_id: 'a', start_date: '2028-02-10', end_date: '2028-03-02', unpaid: true }
  const records = [{ ...leave, days: 22 }]
  // The leave of 22 counts weekends too, and 20 of its days lie in February. In the sums, days
  // outside the employment stand beside leave days within it: with the 12th as last day, 3 of
  // leave and 17 after it.
  const cases: [first: string | null, last: string | null, days: number][] = [
    [null, null, 20],
    // February 2028 has 29 days. The leave days before she came count once.
    ['2028-02-16', null, 15 + 14],
    ['2028-02-29', null, 28 + 1],
    [null, '2028-02-12', 3 + 17],
    ['2028-02-05', '2028-02-07', 26],
    // Back again: the last day is from her first time here.
    ['2028-02-02', '2027-06-30', 1 + 20],
    [null, '2028-01-31', 29],
  ]
  for (const [hire_date, termination_date, days] of cases) {
    const person = { id: 'a', hire_date, termination_date }
    const given = `${hire_date} to ${termination_date}`
    expect(daysWithoutPay(person, records, '2028-02-01', '2028-02-29'), given).toBe(days)
  }
})

it('shows each person once, with the account that was entered for them', () => {
  const person = (id: string, email: string | null, more: object = {}): HrEmployee => ({
    id,
    first_name: id,
    last_name: null,
    email,
    job_title: null,
    department: null,
    employment_type: 'freelance',
    employment_status: 'on_leave',
    hire_date: null,
    termination_date: null,
    salary: '0',
    notes: null,
    created_at: '',
    updated_at: '',
    ...more,
  })
  // The IBAN names its row, so an account given to the wrong person shows at once.
  const own = (id: string, email: string | null, crewden_id: string | null = null) =>
    ({ id, name: id, email, crewden_id, bank_iban: `of ${id}`, is_active: true }) as OwnEmployee
  const hr = [
    person('Ada', 'ADA@x.com'),
    // Her address has changed since her account was entered, and is now Bo's.
    person('Ida', 'new@x.com', { employment_status: 'terminated' }),
    person('Bo', 'ida@x.com'),
    person('Zoe', null),
  ]
  // The first row matches Ada despite its capitals and trailing space. The two without an address
  // must stay two people.
  const rows = [
    own('a', 'ada@x.com '),
    own('i', 'ida@x.com', 'Ida'),
    own('n', null),
    own('m', null),
  ]
  const merged = mergeEmployees('c', hr, rows)
  // Row i belongs to Ida by her id, so Bo doesn't get it through the address, and it isn't listed
  // again among payroll's own people.
  expect(merged.map(({ id, details_id, bank_iban }) => [id, details_id, bank_iban])).toEqual([
    ['hr-Ada', 'a', 'of a'],
    ['hr-Ida', 'i', 'of i'],
    ['hr-Bo', null, null],
    ['hr-Zoe', null, null],
    ['n', 'n', 'of n'],
    ['m', 'm', 'of m'],
  ])
  expect(merged[0]).toMatchObject({ name: 'Ada', salary: null, employment_type: 'contractor' })
  // A pay run from before HR knew her names her by the id that she had here.
  const byId = peopleById(merged)
  // Six people give eight keys: Ada and Ida have two each, while n and m have the same id on both
  // sides.
  expect([byId.get('a')?.name, byId.get('hr-Ada')?.name, byId.size]).toEqual(['Ada', 'Ada', 8])
  expect(merged.map(({ is_active }) => is_active).slice(0, 2)).toEqual([true, false])
})

it('writes a payslip whose rows add up to its totals', () => {
  const given = { ...facts, base_salary: 3000, bonus: 250, other_deductions: 50, untaxed_pay: 20 }
  const line = workOutLine(given, { ...january, country: 'SA' }, [])
  const who = { company: {}, employee: {}, period: {} } as Parameters<typeof payslipOf>[0]
  // The net is 3,250 + 20 − 292.50 − 50 = 2,927.50. Overtime is 0 and must have no row, since
  // arrays are compared in full length.
  expect(payslipOf(who, line)).toMatchObject({
    earnings: [
      ['Base', 3000],
      ['Bonus', 250],
    ],
    deductions: [
      ['GOSI (Employee)', 292.5],
      ['Other', 50],
    ],
    employer: [['GOSI Employer', 292.5]],
    untaxed: [['Reimbursements and untaxed pay', 20]],
    totals: { gross: 3250, deductions: 342.5, net: 2927.5 },
  })
})

it('pays each time that somebody worked here for its own days', () => {
  const ada = {
    id: 'hr-ada',
    salary: 3000,
    earlier: [
      { first_day: '2021-03-01', last_day: '2026-06-20' },
      { first_day: '2026-07-16', last_day: '2026-09-30' },
    ],
    hire_date: '2027-01-11',
    termination_date: '2027-03-15',
  }
  const cases = [
    ['2021-02', 28],
    ['2026-05', 0],
    ['2026-06', 10],
    ['2026-07', 15],
    ['2026-10', 31],
    ['2027-01', 10],
    ['2027-03', 16],
    ['2027-04', 30],
  ] as const
  for (const [month, unpaid] of cases) {
    // The day before the next month begins, so that months of 28, 30 and 31 days end rightly.
    const end = addDays(addMonths(`${month}-01`, 1), -1)
    expect(periodPay(ada, [], `${month}-01`, end).unpaid_days, month).toBe(unpaid)
  }
  // Away in the middle of a month, and known to payroll alone.
  const both = { ...ada, earlier: [{ first_day: null, last_day: '2026-06-10' }] }
  const back = { ...both, hire_date: '2026-06-21', termination_date: null }
  // Only the 11th to the 20th lie between the two times. An unknown first day counts as before the
  // month.
  expect(periodPay(back, [], '2026-06-01', '2026-06-30').unpaid_days).toBe(10)
  // Without a list of earlier times, a last day before the hire date is read as the end of an
  // earlier time, which gives the same ten days.
  const own = { ...back, earlier: undefined, termination_date: '2026-06-10' }
  expect(periodPay(own, [], '2026-06-01', '2026-06-30').unpaid_days).toBe(10)
})

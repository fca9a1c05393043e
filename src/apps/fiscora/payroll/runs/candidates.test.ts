import { expect, it } from 'vitest'
import type { PayrollEmployee } from '#lib/payroll/people.ts'
import type { PayAdjustment } from '#lib/payroll/periodPay.ts'
import { lookAtPeriod, planPayRun } from './candidates.ts'

it('pays what was agreed on top once its day has come, also to whoever has left or has no salary', () => {
  const agreed = (amount: number, more: Partial<PayAdjustment> = {}): PayAdjustment => ({
    id: `${amount}`,
    amount,
    currency: 'AED',
    kind: 'bonus',
    day: '2027-06-01',
    is_recurring: false,
    ...more,
  })
  const person = (name: string, adjustments: PayAdjustment[], more = {}) =>
    ({
      ...{ id: `hr-${name}`, name, adjustments, country: 'AE', pay_frequency: 'monthly' },
      ...{ salary: 3000, hire_date: null, termination_date: null, is_active: true, ...more },
    }) as PayrollEmployee
  const left = { is_active: false, termination_date: '2027-05-20' }
  const refund = agreed(80, { kind: 'reimbursement', is_untaxed: true })
  const plan = planPayRun({
    employees: [
      person('Ada', [agreed(500), agreed(900, { day: '2027-07-01' })]),
      person('Bo', [agreed(200, { currency: 'USD' })]),
      person('Cy', [refund, agreed(40, { is_recurring: true })], left),
      person('Di', [agreed(40, { is_recurring: true })], left),
      person('Eli', [agreed(70)], { salary: null }),
      person('Flo', [refund], { is_active: false }),
      // Of nothing, nothing is taken off.
      person('Gil', [agreed(30, { kind: 'deduction' })], left),
    ],
    period: {
      ...{ country: 'AE', pay_frequency: 'monthly', payment_date: '2027-06-28' },
      ...{ pay_period_start: '2027-06-01', pay_period_end: '2027-06-30' },
    },
    ...{ home: 'AE', leave: [], tables: [], paid: {}, earlier: {} },
  })
  expect(plan.lines.map(({ employee_name, net_pay }) => [employee_name, net_pay])).toEqual([
    ['Ada', 3500],
    ['Bo', 3000],
    ['Cy', 80],
    ['Eli', 70],
  ])
  expect(plan.promisedElsewhere).toEqual(['Bo'])
  expect(plan.partly).toEqual([])
})

it('leaves out whoever earns other money on some day of the period', () => {
  const salaries = [
    { from: '2021-01-01', salary: 1950, currency: 'EUR' },
    { from: '2027-06-16', salary: 180_000, currency: 'INR' },
  ]
  const rui = {
    ...{ id: 'hr-r', name: 'Rui', country: 'IN', pay_frequency: 'monthly', is_active: true },
    ...{ salary: 180_000, salaries, hire_date: '2021-01-01', termination_date: null },
  } as unknown as PayrollEmployee
  const reasons = ['2027-05', '2027-06', '2027-07'].map((month) => {
    const days = { pay_period_start: `${month}-01`, pay_period_end: `${month}-30` }
    const plan = planPayRun({
      ...{ employees: [rui], home: 'IN', leave: [], tables: [], paid: {}, earlier: {} },
      period: {
        ...{ country: 'IN', pay_frequency: 'monthly', payment_date: `${month}-30`, ...days },
      },
    })
    return plan.leftOut.map(({ reason }) => reason)
  })
  expect(reasons).toEqual([['Earns EUR'], ['Earns EUR'], []])
})

it('tells a period that is none, and one for which salaries would be paid whole though it is short', () => {
  const look = (end: string) => Object.keys(lookAtPeriod('2027-01-26', end, 'monthly'))
  expect(['2027-01-25', '2027-02-10', '2027-02-25', '2027-03-31'].map(look)).toEqual([
    ['mistake'],
    ['note'],
    [],
    ['mistake'],
  ])
})

it('gives whoever has left their expenses back, and no taxes of the months before', () => {
  const refund = {
    ...{ id: 'r', amount: 80, currency: 'GBP', kind: 'reimbursement', is_untaxed: true },
    ...{ day: '2026-11-05', is_recurring: false },
  }
  const zoe = {
    ...{ id: 'hr-z', name: 'Zoe', country: 'UK', pay_frequency: 'monthly', salary: 3000 },
    ...{ hire_date: '2024-01-01', termination_date: '2026-09-30', adjustments: [refund] },
  } as unknown as PayrollEmployee
  const plan = planPayRun({
    ...{ employees: [zoe], home: 'UK', leave: [], tables: [], paid: {} },
    earlier: { 'hr-z': { gross_pay: 18_000, federal_tax: 2343, share_of_year: 0.5 } },
    period: {
      ...{ country: 'UK', pay_frequency: 'monthly', payment_date: '2026-11-30' },
      ...{ pay_period_start: '2026-11-01', pay_period_end: '2026-11-30' },
    },
  })
  expect(plan.lines).toMatchObject([{ gross_pay: 0, federal_tax: 0, net_pay: 80 }])
})

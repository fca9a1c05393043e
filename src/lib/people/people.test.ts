import { expect, it } from 'vitest'
import { periodAdjustments, periodPay } from '../payroll/periodPay.ts'
import { placePeople } from './orgChart.ts'
import { estimatePay } from './payEstimate.ts'

it('places everyone once, below whom they report to and beside nobody, whatever circle they are in', () => {
  const team = (id: string, manager_id: string | null = null) => ({ id, manager_id })
  const people = [
    team('boss'),
    ...['a', 'b', 'c'].map((id) => team(id, 'boss')),
    ...['d', 'e'].map((id) => team(id, 'b')),
    team('stray', 'gone'),
    team('x', 'y'),
    team('y', 'x'),
    team('self', 'self'),
  ]
  const { places, width } = placePeople(people)
  expect(places.map(({ person }) => person.id).sort()).toEqual(people.map(({ id }) => id).sort())
  const at = Object.fromEntries(places.map((place) => [place.person.id, place]))
  expect(at.b!.y).toBeGreaterThan(at.boss!.y)
  expect(at.b!.x).toBe(at.boss!.x)
  expect((at.d!.x + at.e!.x) / 2).toBe(at.b!.x)
  for (const one of places) {
    expect(one.x + 176).toBeLessThanOrEqual(width)
    const beside = places.filter((other) => other !== one && other.y === one.y)
    for (const other of beside) expect(Math.abs(other.x - one.x)).toBeGreaterThanOrEqual(176 + 32)
  }
})

it('pays each day at what held on it', () => {
  const person = {
    id: 'p',
    salary: 6000,
    hire_date: '2025-01-01',
    termination_date: '2027-06-20',
    salaries: [
      { from: '2025-01-01', salary: 3000 },
      { from: '2027-06-16', salary: 6000 },
    ],
  }
  const week = { start_date: '2027-06-07', end_date: '2027-06-13' }
  const leave = [{ ...week, employee_id: 'p', days: 7, unpaid: true }]
  const paid = (who: typeof person & { unpaid?: (typeof week)[] }, records = leave) => {
    const { base_salary, unpaid_days } = periodPay(who, records, '2027-06-01', '2027-06-30')
    return Math.round((base_salary * (30 - unpaid_days) * 100) / 30) / 100
  }
  // Eight days at 100, five at 200.
  expect(paid(person)).toBe(1800)
  // A sabbatical takes the same days off, and none of them twice.
  expect(paid({ ...person, unpaid: [week] }, [])).toBe(1800)
  expect(paid({ ...person, unpaid: [week] })).toBe(1800)
  expect(periodPay(person, [], '2027-05-01', '2027-05-31').base_salary).toBe(3000)
  // Back after ten days, and after the end of the month: what was earned before is paid.
  const left = { ...person, termination_date: '2027-06-05' }
  expect(paid({ ...left, hire_date: '2027-06-16' }, [])).toBe(500 + 3000)
  expect(paid({ ...left, hire_date: '2027-07-10' }, [])).toBe(500)
})

it.each([
  [5000, 750, 4250],
  [456.78, 68.52, 388.26],
  [0.1, 0.02, 0.09],
])('estimates what is left of %d', (salary, tax, net) => {
  expect(estimatePay(salary)).toEqual({ tax, net })
})

it('proposes what was agreed on top, in the currency of the pay run', () => {
  const agreed = (id: string, kind: string, amount: number, currency = 'USD') => ({
    id,
    kind,
    amount,
    currency,
    day: '2027-06-15',
    is_recurring: false,
  })
  const adjustments = [
    agreed('a', 'bonus', 500),
    agreed('b', 'deduction', 80.5),
    agreed('d', 'bonus', 100, 'EUR'),
    agreed('e', 'correction', -60),
  ]
  // A correction lowers what is taxed, unlike a deduction.
  expect(periodAdjustments(adjustments, 'USD', 0)).toEqual({
    bonus: 440,
    untaxed_pay: 0,
    other_deductions: 80.5,
    adjustment_ids: ['a', 'b', 'e'],
  })
  // Whoever got too much gives it back, also where nothing comes on top.
  const less = [agreed('a', 'correction', -100), agreed('b', 'deduction', -20)]
  expect(periodAdjustments(less, 'USD', 0)).toMatchObject({
    bonus: 0,
    other_deductions: 120,
  })
  // What is never taxed stays apart, and a percentage is one of what was earned, whatever amount stands beside it.
  const shares = [
    { ...agreed('a', 'reimbursement', 120.496), is_untaxed: true },
    { ...agreed('b', 'bonus', 0, 'EUR'), percentage: 10 },
    { ...agreed('c', 'deduction', 7), percentage: 2.5 },
  ]
  expect(periodAdjustments(shares, 'USD', 3333.3)).toMatchObject({
    bonus: 333.33,
    untaxed_pay: 120.5,
    other_deductions: 83.33,
  })
})

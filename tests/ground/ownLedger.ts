import { expect } from 'vitest'
import type { LedgerSum } from '../../src/apps/fiscora/ledger/sums.ts'
import type { AgedContact } from '../../src/apps/fiscora/reports/management/managementQueries.ts'
import { netByAccount, total } from '../../src/lib/reports/balances.ts'
import type { TestCompany } from './financeCompany.ts'

/** Debits above 0, credits below, by the accounts' codes. */
export type OwnEntry = [date: string, amounts: Record<string, number>]

/** What an accountant writes down beside the system, and sets against it after every step. */
export function keepOwnLedger(c: TestCompany) {
  const own: OwnEntry[] = []
  const ask = async <Answer>(name: string, args: object = {}) =>
    (await c.call(name, { p_company_id: c.companyId, ...args })) as unknown as Answer

  const ownBalances = (to = '9999-12-31', from = '') => {
    const sums: Record<string, number> = {}
    for (const [date, amounts] of own)
      if (date <= to && date >= from)
        for (const [code, amount] of Object.entries(amounts))
          sums[code] = total([sums[code] ?? 0, amount])
    return Object.fromEntries(Object.entries(sums).filter(([, amount]) => amount !== 0))
  }
  const sums = ({ from, to }: { from?: string; to?: string }) =>
    ask<LedgerSum[]>('ledgra_sums', { ...(from && { p_from: from }), ...(to && { p_to: to }) })
  async function balances(to: string) {
    const codes = Object.fromEntries(Object.entries(c.accounts).map(([code, id]) => [id, code]))
    return Object.fromEntries(
      [...netByAccount(await sums({ to }))]
        .filter(([, net]) => net !== 0)
        .map(([id, net]) => [codes[id], net]),
    )
  }

  /** That documents and stock come to what the ledger has, at the end of a day or of all. */
  async function expectSound(step: string, p_day?: string) {
    const pairs = await ask<{ key: string; booked: number; expected: number }[]>(
      'ledgra_check_books',
      { p_day },
    )
    for (const { key, booked, expected } of pairs)
      expect(booked, `${step}: ${key}, ${p_day}`).toBe(expected)
  }

  /** Writes an entry down, and sets the whole ledger against all that was written so far. */
  async function expectBooked(step: string, ...entries: OwnEntry[]) {
    own.push(...entries)
    // Both at the end, and in the month where it belongs.
    for (const day of ['2026-11-30', '2026-12-31', '9999-12-31'])
      expect(await balances(day), `${step}, ${day}`).toEqual(ownBalances(day))
    await expectSound(step)
  }

  /** The same, and that the lists of who owed what and of the stock on a day come to it as well. */
  async function expectBookedAndOwed(step: string, ...entries: OwnEntry[]) {
    await expectBooked(step, ...entries)
    for (const day of ['2026-11-30', '2026-12-05', '2026-12-31']) await expectSound(step, day)
    for (const [p_kind, code, sign] of [
      ['ar', '1200', 1],
      ['ap', '2000', -1],
    ] as const)
      for (const p_as_of of ['2026-11-30', '2026-12-05', '2026-12-31', '2099-12-31']) {
        const owed = await ask<AgedContact[]>('ledgra_aged_detail', { p_kind, p_as_of })
        expect(
          total(owed.map(({ subtotal }) => subtotal.outstanding)),
          `${step}: ${p_kind} on ${p_as_of}`,
        ).toBe(sign * (ownBalances(p_as_of)[code] ?? 0) + 0)
      }
  }

  return { expectBooked, expectBookedAndOwed, ownBalances, sums }
}

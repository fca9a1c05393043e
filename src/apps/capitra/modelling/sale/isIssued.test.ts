/*
 * Checks that isIssued finds a closed round's shares in the cap table, but doesn't count shares
 * from before its start, shares taken back, or a round that is still open.
 */
import { expect, it } from 'vitest'
import type { EquityTransaction } from '#lib/equity/records.ts'
import { isIssued } from './isIssued.ts'

const round = { createdAt: '2027-01-01', startDate: '2027-01-10', closedDate: '2027-03-01' }
/**
 * The time of creation doubles as the id, so that a reversal can name the issuance it takes back.
 */
const issued = (created_at: string, more: Partial<EquityTransaction> = {}) =>
  ({
    id: created_at,
    created_at,
    transaction_type: 'issuance',
    shares: 5,
    ...more,
  }) as EquityTransaction
const back = { transaction_type: 'reversal', reversed_transaction_id: '2027-03-02' }

it.each([
  ['before anything was issued', round, [], false],
  ['with the shares of the round before', round, [issued('2026-05-01')], false],
  ['with its own shares', round, [issued('2027-03-02T10:00:00Z')], true],
  [
    'with shares that were taken back',
    round,
    [issued('2027-03-02'), issued('2027-03-03', back)],
    false,
  ],
  ['while it is open', { ...round, closedDate: undefined }, [issued('2027-02-02')], false],
])('knows a round %s', (_, of, roundEntries, expected) => {
  expect(isIssued(of, { roundEntries })).toBe(expected)
})

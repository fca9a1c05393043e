import { describe, expect, it } from 'vitest'
import { readGrantNotes } from '#lib/notes/grantNotes.ts'
import type { OptionGrant } from '../records/grants.ts'
import {
  changedGrantRow,
  draftOf,
  draftProblems,
  fillGrantDraft,
  newDraft,
  newGrantRow,
} from './grantDraft.ts'

const today = '2027-03-01'
const typed = { ...newDraft(), recipientName: ' Ada ', sharesGranted: '4800', strikePrice: '1.2' }

describe('a new grant', () => {
  it('starts today as an offer, with the usual terms for what is left blank', () => {
    const blank = { vestingPeriodMonths: '', cliffMonths: '', exerciseWindowDays: '0' }
    expect(newGrantRow({ ...typed, ...blank }, 'c', today)).toMatchObject({
      company_id: 'c',
      recipient_name: 'Ada',
      recipient_email: null,
      status: 'offered',
      grant_date: today,
      vesting_start_date: today,
      vesting_end_date: '2031-03-01',
      expiration_date: '2037-02-28',
      vesting_period_months: 48,
      cliff_months: 12,
      exercise_window_days: 90,
      iso_eligible: true,
      ptt_window_days_override: null,
      notes: null,
    })
  })

  it('keeps what a share was worth, and costs nothing when it is an award', () => {
    const award = { ...typed, grantType: 'rsa', grantDateFmv: '0.8' }
    expect(newGrantRow(award, 'c', today)).toMatchObject({
      strike_price: 0,
      grant_date_fmv: 0.8,
      expiration_date: null,
    })
  })

  it('vests and expires on the days that were chosen', () => {
    const chosen = { ...typed, vestingStartDate: '2026-09-01', expirationDate: '2030-12-31' }
    expect(newGrantRow(chosen, 'c', today)).toMatchObject({
      grant_date: today,
      vesting_start_date: '2026-09-01',
      vesting_end_date: '2030-09-01',
      expiration_date: '2030-12-31',
    })
  })

  it.each([
    ['an ISO without a price', { strikePrice: '0' }, 'strikePrice'],
    ['options whose price is left empty', { grantType: 'nso', strikePrice: ' ' }, 'strikePrice'],
    ['nobody', { recipientName: ' ' }, 'recipientName'],
    ['no shares', { sharesGranted: '0' }, 'sharesGranted'],
    ['someone who left on no day', { status: 'terminated' }, 'terminationDate'],
  ])('is refused for %s', (_, change, field) => {
    expect(Object.keys(draftProblems({ ...typed, ...change }))).toEqual([field])
  })

  it.each(['nso', 'rsu'])('may cost nothing as %s', (grantType) => {
    const strikePrice = grantType === 'rsu' ? '' : '0'
    expect(draftProblems({ ...typed, grantType, strikePrice })).toEqual({})
  })
})

describe('quick fill', () => {
  it('keeps what was typed, but takes vesting terms whole', () => {
    const draft = { ...typed, strikePrice: '', vestingPeriodMonths: '36' }
    const taken = fillGrantDraft(draft, {
      grant: {
        recipient_name: 'Grace',
        shares_granted: 100,
        strike_price: 0,
        grant_date: '4 May 2026',
        status: 'Vesting',
        vesting_period_months: 24,
        cliff_months: 0,
        vesting_schedule: 'weekly',
      },
      shareholder: { email: 'ada@example.com' },
    })
    expect(Object.keys(taken)).toHaveLength(6)
    expect({ ...draft, ...taken }).toMatchObject({
      recipientName: ' Ada ',
      recipientEmail: 'ada@example.com',
      sharesGranted: '4800',
      strikePrice: '0',
      grantDate: '2026-05-04',
      status: 'vesting',
      vestingPeriodMonths: '24',
      cliffMonths: '0',
      vestingSchedule: 'monthly',
    })
  })
})

it('changes a grant without touching what other features keep in its notes', () => {
  const block = '<!--sharewick:extraction 1-->{"a":1}<!--/sharewick:extraction-->'
  const row = newGrantRow(typed, 'c', today)
  const grant = { ...row, id: 'g', notes: `Hello\n\n${block}` } as OptionGrant
  const draft = draftOf(grant)
  draft.notes = { ...draft.notes, text: 'Bye', terms: { subBudgetId: 'new_hires' } }
  const { notes } = changedGrantRow(draft, grant)
  expect(notes).toContain(block)
  expect(readGrantNotes(notes)).toMatchObject({ text: 'Bye', terms: { subBudgetId: 'new_hires' } })
})

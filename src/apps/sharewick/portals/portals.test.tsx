// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { PersonGrant } from '#lib/equity/personEquity.ts'
import { brandColorOf } from './brand.ts'
import { usePortalData } from './data/usePortalData.ts'
import { ExerciseForm } from './equity/ExerciseForm.tsx'
import { pullOf } from './equity/PullToRefresh.tsx'
import { paysUsTax, summarizeTaxYear, taxSummaryCsv } from './equity/taxSummary.ts'
import { addMonths } from './offer/addMonths.ts'
import { VestingSchedulePreview } from './offer/VestingSchedulePreview.tsx'
import { amountText, dateText, priceText, signedAmountText } from './portalFormats.ts'
import { safeUrl } from './safeUrl.ts'
import { usePortalSession } from './signIn/usePortalSession.ts'

afterEach(() => {
  cleanup()
  sessionStorage.clear()
  vi.unstubAllGlobals()
})

it.each([
  ['#abc', '#abc'],
  ['#AABBCC', '#AABBCC'],
  ['#abcd', '#2C78F6'],
  ['red', '#2C78F6'],
  [null, '#2C78F6'],
])('takes %j as the brand colour %s', (color, used) => expect(brandColorOf(color)).toBe(used))

it.each([
  [' https://example.com/a', true],
  ['BLOB:x', true],
  ['data:image/png;base64,x', true],
  ['data:text/html,x', false],
  ['javascript:alert(1)', false],
  ['/path', false],
])('lets %j through: %s', (url, passes) => expect(safeUrl(url)).toBe(passes ? url : undefined))

it('writes money', () => {
  expect([
    amountText(12500, 'USD'),
    priceText(0.25, 'USD'),
    priceText(0.0045, 'USD'),
    signedAmountText(-1500, 'USD'),
    signedAmountText(1500, 'USD'),
    signedAmountText(0, 'USD'),
    amountText(1234.4, '??'),
  ]).toEqual(['$12,500', '$0.25', '$0.0045', '\u2212$1,500', '+$1,500', '$0', '?? 1,234'])
})

it('writes dates from left to right, whatever the device’s language', () => {
  vi.spyOn(navigator, 'language', 'get').mockReturnValue('ar-AE')
  expect(dateText('2027-08-24')).toBe('24 Aug 2027')
  vi.restoreAllMocks()
})

it('shows figures of US tax to those whom they concern', () => {
  expect([
    paysUsTax('us', 'America/Chicago'),
    paysUsTax(null, 'UTC'),
    paysUsTax('us', 'Asia/Dubai'),
    paysUsTax('middle_east', 'UTC'),
  ]).toEqual([true, true, false, false])
})

it('follows a finger, and resists past the threshold', () => {
  expect([-5, 40, 100, 300].map((travel) => pullOf(travel))).toEqual([0, 40, 78.4, 120])
})

it('writes the tax summary', () => {
  const event = {
    date: '2026-03-01',
    description: 'The "old" options',
    shares: 100,
    kind: 'iso' as const,
    bargainElement: 250,
    longTermFrom: '2027-03-02',
  }
  const facts = {
    today: '2027-01-01',
    vests: [{ date: '2026-02-01', shares: 40 }],
    exercises: [event],
  }
  const lines = taxSummaryCsv('Northwind', summarizeTaxYear(facts, 2026)).split('\n')
  expect(lines[3]).toBe('Shares vested in 2026,40')
  expect(lines[8]).toBe('Estimated AMT preference (28% on ISO bargain),70.00')
  expect(lines[11]).toBe('Shares becoming LTCG-eligible within 90 days,100')
  expect(lines.at(-1)).toBe('2026-03-01,"The ""old"" options",100')
  const empty = taxSummaryCsv('Northwind', summarizeTaxYear(facts, 2025))
  expect(empty).toMatch(/Date,Description,Shares$/)
})

it.each([
  [
    { shares_granted: 10_000, cliff_months: 12 },
    '2,500 shares',
    '7,500 shares vest monthly over the next 36',
  ],
  [
    { shares_granted: 1000, vesting_period_months: 36, cliff_months: 7 },
    '194 shares',
    '806 shares',
  ],
])('previews the vesting of %j', (grant, atCliff, rest) => {
  const start = { vesting_start_date: '2027-01-31', ...grant }
  const { container } = render(<VestingSchedulePreview grant={start} formatDate={String} />)
  expect(screen.getByText(atCliff)).toBeTruthy()
  expect(container.textContent).toContain(rest)
})

it('lets a month without the day run over', () => {
  expect(addMonths('2027-01-31', 1)).toBe('2027-03-03')
})

const answers = vi.fn<(request?: RequestInit) => Response>()
beforeEach(() => {
  answers.mockReset()
  vi.stubGlobal('fetch', async (_: string, request?: RequestInit) => answers(request))
})

const openPortal = () =>
  renderHook(() => {
    const session = usePortalSession('link')
    const state = usePortalData<{ worth: number }>(session, {
      endpoint: 'sharewick-my-equity',
      intervalMs: 0,
    })
    return { session, state }
  })
const signIn = () =>
  sessionStorage.setItem(
    'sharewick-portal:link:session',
    JSON.stringify({ sessionToken: 's', expiresAt: '2999-01-01', email: 'mia@example.com' }),
  )

it('keeps what it shows when a refresh fails, and forgets all when the session has ended', async () => {
  signIn()
  answers.mockImplementation(() => Response.json({ worth: 1 }))
  const { result } = openPortal()
  await vi.waitFor(() => expect(result.current.state.data).toEqual({ worth: 1 }))
  const updated = result.current.state.lastUpdated

  answers.mockImplementation(() => Response.json({ error: 'Not now' }, { status: 400 }))
  await act(() => result.current.state.refresh())
  expect(result.current.state).toMatchObject({
    data: { worth: 1 },
    error: 'Not now',
    lastRefreshStatus: 'error',
    lastUpdated: updated,
  })

  answers.mockImplementation(() => new Response(null, { status: 401 }))
  await act(() => result.current.state.refresh())
  expect(result.current.session.step).toBe('request-email')
  expect(sessionStorage).toHaveLength(0)
})

it('shows the stored answer at once, while the fresh one is on its way', async () => {
  signIn()
  const storedAt = new Date(Date.now() - 3_600_001).toISOString()
  sessionStorage.setItem(
    'sharewick-portal:link:cache:sharewick-my-equity?',
    JSON.stringify({ storedAt, data: { worth: 2 } }),
  )
  answers.mockImplementation(() => Response.json({ worth: 3 }))
  const { result } = openPortal()
  expect(result.current.state).toMatchObject({ data: { worth: 2 }, isFromCache: true })
  await vi.waitFor(() => expect(result.current.state.data).toEqual({ worth: 3 }))
})

it('asks for as many options as were typed, and for none where that is unclear', async () => {
  answers.mockImplementation(() => Response.json({}))
  const grant = { id: 'g', sharesExercisable: 22_000, strikePrice: 0.1 } as PersonGrant
  const done = vi.fn()
  const company = { name: 'Acme', currency: 'USD' }
  render(
    <ExerciseForm grant={grant} company={company} sessionToken="s" onDone={done} onCancel={done} />,
  )
  const field = screen.getByLabelText('How many?')
  const send = screen.getByRole<HTMLButtonElement>('button', { name: 'Send the request' })
  for (const unclear of ['12,5', '12.000', '22,001', '0', '']) {
    fireEvent.change(field, { target: { value: unclear } })
    expect(send.disabled).toBe(true)
  }
  fireEvent.change(field, { target: { value: '12,000' } })
  screen.getByText('$1,200.00')
  fireEvent.click(send)
  await vi.waitFor(() => expect(done).toHaveBeenCalled())
  expect(JSON.parse(String(answers.mock.lastCall![0]?.body))).toMatchObject({ shares: 12_000 })
})

/*
 * Checks reminders, renewals and expiry against a test backend whose date is faked. Each test sets
 * the clock to a day counted from the start, adds contracts, lets the due work run through
 * passDays and then reads contracts and notices back. All tests share one workspace and the clock
 * only moves forward from test to test, so their order matters, and contracts of earlier tests are
 * still there when later ones run the work. Two rules that exist both in TypeScript and in the
 * database, the next day for notice and the urgency, are held against each other.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { nextNotice } from './nextNotice.ts'
import { classifyRenewalUrgency } from './renewalUrgency.ts'

const start = Date.parse('2027-01-01T07:00:00Z')
const day = 86_400_000

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspace_id: string

beforeAll(async () => {
  // Only the date: what waits for a moment goes on.
  vi.useFakeTimers({ toFake: ['Date'], now: start })
  backend = await openTestBackend()
  ;[ann, ben] = (await Promise.all(['ann', 'ben'].map(backend.user))) as [TestUser, TestUser]
  workspace_id = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(async () => {
  vi.useRealTimers()
  await backend.close()
})

/**
 * Takes the first contract with this title. Since the tests share a workspace, a title may be used
 * only once in them.
 */
const contractsOf = async (title: string) => {
  const { data } = await ann.client.from('pactora_contracts').select().eq('title', title)
  return data![0]!
}
/**
 * Leaves out the notices of the event “created”, so that the lists below hold only what the tests
 * are about.
 */
const noticesOf = async ({ client }: TestUser) => {
  const { data } = await client.from('notices').select().neq('event', 'created').order('created_at')
  return data!.map(({ created_at, title }) => `${created_at.slice(0, 10)} ${title}`)
}
/**
 * Takes numbered days since the start, both ends included, and runs the work once on each. Days
 * that no call covers are days on which the work didn't run, which some tests rely on.
 */
async function passDays(from: number, to: number) {
  for (let today = from; today <= to; today++) {
    vi.setSystemTime(start + today * day)
    const { error } = await backend.service.functions.invoke('run-due-work')
    expect(error).toBeNull()
  }
}
/**
 * An active contract of Ben's unless the row says otherwise: it is spread last, so its owner or
 * status wins over the base.
 */
const add = async (row: object) => {
  const base = { workspace_id, owner_id: ben.id, status: 'active', effective_date: '2026-02-01' }
  const { data, error } = await ann.client
    .from('pactora_contracts')
    .insert({ title: '', ...base, ...row })
    .select()
    .single()
  expect(error).toBeNull()
  return data!
}

it('reminds once of each date, renews what renews itself, and ends what ends', async () => {
  // Notice is possible until 23 February, 20 days before the end. The reminder for that would come
  // 30 days earlier, on 24 January.
  await add({ title: 'Lease', expiration_date: '2027-03-15', notice_period_days: 20 })
  await add({
    title: 'Hosting',
    expiration_date: '2027-02-28',
    notice_period_days: 10,
    auto_renew: true,
    renewal_terms: '12-month renewal',
  })
  // These terms name no length, so no new end can be worked out from them. That is why Ben is
  // asked “Until when?” the day after the end.
  const unclear = { auto_renew: true, renewal_terms: 'On the same terms as before' }
  await add({ title: 'Cleaning', expiration_date: '2027-01-20', ...unclear })
  const { id: contract_id } = await contractsOf('Lease')
  const report = { workspace_id, contract_id, title: 'Yearly report', due_date: '2027-01-15' }
  await ann.client.from('pactora_obligations').insert(report)

  // Covers 1 to 22 January. The next call starts on 3 February, so the reminder for “Lease” that
  // was due on 24 January comes late, on that first day, and only once.
  await passDays(0, 21)
  // Switched off for a while, in which a reminder would have come.
  await passDays(33, 90)
  expect(await noticesOf(ben)).toEqual([
    '2027-01-02 “Cleaning” renews itself unless you give notice by 20 January 2027',
    '2027-01-08 “Yearly report” is due on 15 January 2027',
    '2027-01-19 “Hosting” renews itself unless you give notice by 18 February 2027',
    '2027-01-21 “Cleaning” renews itself. Until when?',
    '2027-02-03 The last day for notice on “Lease” is 23 February 2027',
    '2027-02-13 “Lease” ends on 15 March 2027',
    '2027-02-19 “Hosting” goes on until 29 February 2028',
    '2027-03-16 “Lease” is now expired',
  ])
  expect(await contractsOf('Lease')).toMatchObject({ status: 'expired' })
  // Twelve months on from 28 February 2027 is the last day of February again, the 29th in 2028,
  // and ten days before that is the 19th. The old term is over by now, so the status is active and
  // not renewed.
  expect(await contractsOf('Hosting')).toMatchObject({
    status: 'active',
    expiration_date: '2028-02-29',
    renewal_notice_date: '2028-02-19',
  })
})

it('asks for the new end, and is renewed until the old term is over', async () => {
  // Day 100 is 11 April 2027, so the term until 30 April still runs when it is renewed.
  vi.setSystemTime(start + 100 * day)
  const contract = await add({
    title: 'Service',
    expiration_date: '2027-04-30',
    renewal_notice_date: '2027-04-20',
  })
  // Gives the message of a refusal, or undefined where the renewal went through.
  const renew = async (p_end: string) => {
    const given = { p_contract_id: contract.id, p_end }
    return (await ben.client.rpc('renew_contract', given)).error?.message
  }
  // The present end itself is refused; the new one has to lie after it.
  expect(await renew('2027-04-30')).toMatch(/after the present end/)
  expect(await renew('2028-04-30')).toBeUndefined()
  const renewed = { expiration_date: '2028-04-30', renewal_notice_date: '2028-04-20' }
  expect(await contractsOf('Service')).toMatchObject({ ...renewed, status: 'renewed' })
  // From 30 April to 2 May 2027, across the end of the old term. Only then does renewed become
  // active.
  await passDays(119, 121)
  expect(await contractsOf('Service')).toMatchObject({ ...renewed, status: 'active' })
  // The status can't be set to renewed by hand, because that would leave out the new end.
  const byHand = ben.client.from('pactora_contracts').update({ status: 'renewed' })
  expect((await byHand.eq('id', contract.id)).error?.message).toMatch(/Say until when/)

  // And so again the year after, also where the first time came too late.
  await passDays(486, 486)
  // Day 486 is 1 May 2028, the day after the end. Renewing now makes the contract active at once,
  // as no old term is left to wait for. The renewal after that finds a running term, so it is
  // renewed, with the end of that term kept as former_end.
  expect(await contractsOf('Service')).toMatchObject({ ...renewed, status: 'expired' })
  expect(await renew('2029-04-30')).toBeUndefined()
  expect(await contractsOf('Service')).toMatchObject({ status: 'active' })
  expect(await renew('2030-04-30')).toBeUndefined()
  expect(await contractsOf('Service')).toMatchObject({
    status: 'renewed',
    former_end: '2029-04-30',
  })
})

it('keeps the day that was agreed on for notice, and takes back what followed from a wrong end', async () => {
  vi.setSystemTime(start + 500 * day)
  // Without a period, the day for notice stands by itself and has to be carried along whenever the
  // end moves.
  const terms = { notice_period_days: null, renewal_notice_date: '2028-11-30' }
  const lease = await add({ title: 'Lot', expiration_date: '2029-02-28', ...terms })
  const change = async (expiration_date: string) => {
    await ben.client.from('pactora_contracts').update({ expiration_date }).eq('id', lease.id)
    const { status, renewal_notice_date } = await contractsOf('Lot')
    return [status, renewal_notice_date]
  }
  // Each end starts from what the one before has left. The first moves the term by 24 months, so
  // 30 November stays 30 November. The last moves it ten days back, from 29 to 19 February 2032,
  // and the day for notice goes back ten days with it.
  for (const [end, notice] of [
    ['2031-02-28', '2030-11-30'],
    // By whole months into a leap year, and by days.
    ['2032-02-29', '2031-11-30'],
    ['2032-02-19', '2031-11-20'],
  ] as const) {
    // Read before the change, because nextNotice needs the old end and the old day for notice. The
    // page's answer is checked first, then what the database makes of the same change.
    const before = await contractsOf('Lot')
    expect(nextNotice(before, end)).toBe(notice)
    expect(await change(end)).toEqual(['active', notice])
  }

  // Without an end for a while, too.
  await ben.client.from('pactora_contracts').update({ expiration_date: null }).eq('id', lease.id)
  // With the end gone, the day for notice is kept, and it still holds once an end is set again.
  const open = await contractsOf('Lot')
  expect(nextNotice(open, '2032-02-19')).toBe('2031-11-20')
  expect(await change('2032-02-19')).toEqual(['active', '2031-11-20'])

  // The clock stands at 15 May 2028, so this end is already past and the next run lets the
  // contract expire. Putting the end right makes it active again.
  await change('2028-05-10')
  await passDays(500, 501)
  expect((await contractsOf('Lot')).status).toBe('expired')
  expect((await change('2029-05-10'))[0]).toBe('active')
  // A renewal entered by mistake is taken back in the same way: with the former end restored, the
  // status returns to active.
  await ben.client.rpc('renew_contract', { p_contract_id: lease.id, p_end: '2030-05-10' })
  expect((await contractsOf('Lot')).status).toBe('renewed')
  expect((await change('2029-05-10'))[0]).toBe('active')
})

it('tells once of all that renewed itself in a night', async () => {
  const first = 600
  vi.setSystemTime(start + first * day)
  // All of these ended long before they were added, as day 600 is 23 August 2028. Three have no
  // terms and can only lead to a question; two have a length and can be renewed.
  const old = { owner_id: ann.id, auto_renew: true, expiration_date: '2026-12-31' }
  for (const title of ['One', 'Two', 'Three']) await add({ ...old, title })
  for (const title of ['Four', 'Five']) await add({ ...old, title, renewal_terms: '1 year' })
  await passDays(first + 1, first + 2)
  // The whole list can be compared because the contracts of the earlier tests belong to Ben. The
  // day is cut off, being ten characters and a space, and sorting makes the order of the two
  // irrelevant.
  expect((await noticesOf(ann)).map((notice) => notice.slice(11)).toSorted()).toEqual([
    '2 contracts have renewed themselves',
    '3 contracts renew themselves. Until when?',
  ])
  // One year on would be 31 December 2027, which is past as well, so the end moves on by a second
  // year.
  expect(await contractsOf('Four')).toMatchObject({ expiration_date: '2028-12-31' })

  // Also once where notice has passed on the term that runs now.
  const late = { expiration_date: '2026-10-31', renewal_terms: '1 year', notice_period_days: 90 }
  // Year by year the end comes to 31 October 2028. Notice for that term was possible until 2
  // August, and the work runs on 26 August, so it moves on once more, to 2029. The term until
  // October 2028 still runs, which makes the status renewed.
  await add({ ...old, ...late, title: 'Six' })
  await passDays(first + 3, first + 3)
  expect(await contractsOf('Six')).toMatchObject({
    ...{ status: 'renewed', former_end: '2028-10-31' },
    ...{ expiration_date: '2029-10-31', renewal_notice_date: '2029-08-02' },
  })
})

it('reminds whoever takes over from the one who was reminded', async () => {
  const first = 610
  // Day 610 is 2 September 2028, less than 30 days before the end, so the reminder is due at the
  // next run and goes to Ann.
  vi.setSystemTime(start + first * day)
  const { id } = await add({ title: 'Fleet', expiration_date: '2028-10-01', owner_id: ann.id })
  await passDays(first + 1, first + 2)
  // The handover happens on 4 September, and Ben hears of it that day. The reminder comes to him
  // with the next run, although the same date was already announced to Ann.
  await ann.client.from('pactora_contracts').update({ owner_id: ben.id }).eq('id', id)
  await passDays(first + 3, first + 5)
  expect((await noticesOf(ben)).filter((notice) => notice.includes('Fleet'))).toEqual([
    '2028-09-04 “Fleet” is yours to see to',
    '2028-09-05 “Fleet” ends on 1 October 2028',
  ])
})

it('reminds whoever is asked for an approval, and says who let its day pass', async () => {
  const first = 650
  vi.setSystemTime(start + first * day)
  const { id } = await add({ title: 'Loan', status: 'draft', owner_id: ann.id })
  // Three days on from 12 October 2028, so the approval is wanted by the 15th.
  const until = new Date(start + (first + 3) * day).toISOString().slice(0, 10)
  const asked = { p_contract_id: id, p_approver_ids: [ben.id], p_due_date: until }
  expect((await ann.client.rpc('ask_contract_approval', asked)).error).toBeNull()
  // Runs on past the 15th until 18 October, which shows that neither the reminder nor the word to
  // Ann is repeated.
  await passDays(first + 1, first + 6)
  const about = async (who: TestUser) =>
    (await noticesOf(who)).filter((notice) => notice.includes('Loan'))
  expect(await about(ben)).toEqual([
    '2028-10-12 Please approve “Loan”',
    '2028-10-14 “Loan” waits for your approval until 15 October 2028',
  ])
  // Ann asked, so she is told, on the day after the last one. The pattern leaves the wording open
  // but wants Ben's name in it.
  expect(await about(ann)).toEqual([expect.stringMatching(/^2028-10-16 .*ben.* “Loan”$/i)])
})

it('loses no days over short months', async () => {
  // Feeds each end back in as the last one, so a day lost in a short month would show in the ends
  // after it. The push stands in the loop's own step and so takes the end that was just worked
  // out.
  const ends = async (begin: string | null, end: string, months: number, times: number) => {
    const found: string[] = []
    for (let last = end; found.length < times; found.push(last)) {
      const { rows } = await backend.context.engine.asOwner((db) =>
        db.query<{ day: string }>('select app.next_end($1, $2, $3)::text as day', [
          last,
          months,
          begin,
        ]),
      )
      last = rows[0]!.day
    }
    return found
  }
  // A term begun on 31 December ends the day before the 31st, or before the last day of a shorter
  // month. After 27 February comes 30 March and not the 27th, because the day is counted from the
  // beginning.
  expect(await ends('2026-12-31', '2027-01-30', 1, 3)).toEqual([
    '2027-02-27',
    '2027-03-30',
    '2027-04-29',
  ])
  expect(await ends('2026-12-01', '2027-01-31', 1, 2)).toEqual(['2027-02-28', '2027-03-31'])
  // Without a beginning, the last day of a month leads to the last day of a month.
  expect(await ends(null, '2027-02-28', 12, 1)).toEqual(['2028-02-29'])
})

it('judges the urgency of a renewal alike on page and server', async () => {
  // The rows stand on both sides of each limit, seen from 1 January 2027: 14 days left is critical
  // and 15 urgent, 30 urgent and 31 upcoming, 90 upcoming and 91 planned. An end or a last day for
  // notice that falls on the day itself isn't past yet. The first two show that a missing end
  // comes before auto_renew, and auto_renew before an end that is over.
  const rows: [end: string | null, auto: boolean, notice: string | null, urgency: string][] = [
    [null, true, null, 'no_date'],
    ['2026-12-01', true, null, 'auto_renew'],
    ['2026-12-31', false, null, 'expired'],
    ['2027-01-01', false, null, 'critical'],
    ['2027-01-11', false, '2026-12-31', 'notice_overdue'],
    ['2027-01-15', false, '2027-01-01', 'critical'],
    ['2027-01-16', false, null, 'urgent'],
    ['2027-01-31', false, null, 'urgent'],
    ['2027-02-01', false, null, 'upcoming'],
    ['2027-04-01', false, null, 'upcoming'],
    ['2027-04-02', false, null, 'planned'],
  ]
  for (const [expiration_date, auto_renew, renewal_notice_date, urgency] of rows) {
    const dates = { expiration_date, auto_renew, renewal_notice_date }
    // Both sides get the start of the day, as the lists do. With a later hour, what ends today
    // would count as expired.
    expect(classifyRenewalUrgency(dates, Date.parse('2027-01-01'))).toBe(urgency)
    const { rows: said } = await backend.context.engine.asOwner((db) =>
      db.query<{ urgency: string }>('select app.renewal_urgency($1, $2, $3, $4) as urgency', [
        expiration_date,
        auto_renew,
        renewal_notice_date,
        '2027-01-01',
      ]),
    )
    expect(said[0]?.urgency).toBe(urgency)
  }
})

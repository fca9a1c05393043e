/**
 * Whatever is entered, taken back or put away later, in whatever order: the ledger, the holders and what shares came
 * from tell the same, and the days before stay as they were.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { recordsOn } from '#lib/equity/capTableOn.ts'
import { capTableProblems } from '#lib/equity/capTableProblems.ts'
import { buildCapTable } from '#lib/equity/fullyDiluted.ts'
import { isReversal, movementOf, sharesTakenBack } from '#lib/equity/reversals.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'
import type { Capital } from '../parts/useCapTable.ts'
import { closingForm, newClass, proposeClosing, requestOf } from './closingProposal.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

/** The same numbers in every run, so that a failure can be looked into. */
function numbersFrom(seed: number) {
  let state = seed * 7919
  return (below: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
}

const roundDays = ['2025-06-01', '2025-11-15', '2026-04-01', '2026-10-20']
const pastDays = ['2025-01-31', '2025-07-01', '2025-12-31', '2026-05-01', '2026-11-01']
const today = new Date().toISOString().slice(0, 10)

it.each([1, 2, 3, 4])('stays true through any 60 changes (%i)', async (seed) => {
  const random = numbersFrom(seed)
  const one = <T>(rows: readonly T[]): T => rows[random(rows.length)]!
  const ann = await backend.user(`ann${seed}`)
  const db = ann.client
  const companyId = await backend.company(ann, await backend.workspace(ann))
  const own = { company_id: companyId }

  const common = { ...own, name: 'Common', authorized_shares: 20_000_000 }
  const { data: commonClass } = await db
    .from('sharewick_share_classes')
    .insert(common)
    .select()
    .single()
  const share_class_id = commonClass!.id
  const pool = { ...own, name: 'Pool', class_type: 'option_pool', authorized_shares: 1_000_000 }
  await db.from('sharewick_share_classes').insert(pool)
  await db.from('sharewick_shareholders').insert(
    ['Ada', 'Bo', 'Cy'].map((name, i) => ({
      ...{ ...own, name, email: `${name}@x.example`, type: 'founder', share_class_id },
      shares: 1_000_000 * (i + 2),
    })),
  )
  await db.from('sharewick_option_grants').insert(
    ['Ada', 'Gil', 'Hal'].map((name, i) => ({
      ...{ ...own, recipient_name: name, recipient_email: `${name}@x.example`, status: 'vesting' },
      ...{ shares_granted: 48_000 * (i + 1), strike_price: 0.37, grant_date: '2024-02-01' },
      early_exercise_allowed: i === 2,
    })),
  )
  await db.from('sharewick_warrants').insert({
    ...{ ...own, holder_name: 'Bank', shares: 50_000, strike_price: 1, share_class_id },
    issue_date: '2025-01-01',
  })
  await db.from('sharewick_safes').insert(
    ['Fund X', 'Fund Y', 'Ada'].map((investor_name, i) => ({
      ...{ ...own, investor_name, investment_amount: 100_000 + i * 33_333, is_mfn: i === 0 },
      ...{ valuation_cap: i === 1 ? 4_000_000 : null, discount_percent: i === 2 ? 15 : null },
      issue_date: `2025-01-0${i + 1}`,
    })),
  )
  await db.from('sharewick_funding_rounds').insert(
    roundDays.map((round_date, i) => ({
      ...{ ...own, name: `R${i + 1}`, status: 'open', round_date, lead_investor: `Lead ${i % 3}` },
      pre_money_valuation: [8, 5, 15, 9][i]! * 1_000_000,
      pool_increase_shares: i % 2 ? 100_000 : 0,
    })),
  )

  const read = async () => {
    const [shareholders, shareClasses, grants, warrants, safes, rounds, ledger] = await Promise.all(
      [
        db.from('sharewick_shareholders').select().match(own).order('id'),
        db.from('sharewick_share_classes').select().match(own).order('name'),
        db.from('sharewick_option_grants').select().match(own).order('recipient_name'),
        db.from('sharewick_warrants').select().match(own),
        db.from('sharewick_safes').select().match(own).order('issue_date'),
        db.from('sharewick_funding_rounds').select().match(own).order('name'),
        db.from('sharewick_transactions').select().match(own).order('recorded_at').order('shares'),
      ],
    )
    return {
      ...{ shareholders: shareholders.data!, shareClasses: shareClasses.data! },
      ...{ grants: grants.data!.map(withTerms), warrants: warrants.data!, safes: safes.data! },
      ...{ rounds: rounds.data!, ledger: ledger.data! },
    }
  }
  let now = await read()
  const first = new Map(now.shareholders.map(({ id, shares }) => [id, shares]))

  /** What a page that looks back on a day shows. */
  const tableOn = (day: string) => {
    const then = recordsOn(day, now, now.ledger)
    const table = buildCapTable({ ...then, convertibles: then.safes, today: day })
    const held = then.shareholders.filter(({ shares }) => shares > 0)
    const classes = new Set(held.map((holder) => holder.share_class_id))
    return {
      day,
      fullyDiluted: table.fullyDilutedShares,
      free: table.reservedShares,
      held: held.map(({ id, shares }) => [id, shares]),
      prices: then.shareClasses.flatMap(({ id, conversion_price }) =>
        classes.has(id) ? [conversion_price] : [],
      ),
    }
  }
  const call = async (name: string, body: object) => {
    const { error } = await db.functions.invoke(name, { body })
    return error ? ((await error.context.json()) as { error: string }).error : 'done'
  }
  const change = (what: object) => call('sharewick-change-cap-table', { companyId, change: what })

  const closeRound = async (round: (typeof now.rounds)[number]) => {
    if (round.status !== 'open') return 'closed already'
    const day = round.round_date!
    const then = recordsOn(day, now, now.ledger, round.id)
    const table = buildCapTable({ ...then, convertibles: then.safes, today: day })
    const capital = { ...then, table, safes: now.safes, roundEntries: [] } as unknown as Capital
    const raised = String(500_000 + random(3_000_000))
    const form = { ...closingForm(round, capital), raised, classId: newClass }
    const request = requestOf(form, proposeClosing(form, round, capital, today), round)
    return change({ type: 'round_close', request })
  }

  let done = 0
  for (let step = 0; step < 60; step++) {
    const anyDay = `${2025 + random(2)}-${String(1 + random(12)).padStart(2, '0')}-15`
    const [holder, round, grant] = [one(now.shareholders), one(now.rounds), one(now.grants)]
    const entry = now.ledger.length > 0 ? one(now.ledger) : undefined
    const [warrant] = now.warrants
    const shares = 1 + random(9000)
    const actions: [what: string, day: string, act: () => PromiseLike<string>][] = [
      [
        'sale',
        anyDay,
        () => {
          const mode = random(4) ? 'transfer' : 'repurchase'
          const sale = { sellerId: holder.id, buyerId: one(now.shareholders).id, date: anyDay }
          return change({ type: 'transfer', mode, ...sale, shares: shares * 30, pricePerShare: 1 })
        },
      ],
      [
        `taking back ${entry?.description}`,
        entry?.created_at.slice(0, 10) ?? today,
        () => change({ type: 'reversal', transactionId: entry?.id ?? companyId }),
      ],
      [`closing ${round.name}`, round.round_date!, () => closeRound(round)],
      [`closing ${round.name}`, round.round_date!, () => closeRound(round)],
      [
        'exercise',
        anyDay,
        async () => {
          const { data } = await db
            .from('sharewick_exercise_requests')
            .insert({ ...own, grant_id: grant.id, shares, exercise_date: anyDay })
            .select('id')
            .single()
          const request_id = data!.id
          return call('sharewick-exercise-action', { action: 'approve', request_id })
        },
      ],
      [
        'warrant exercise',
        anyDay,
        () => change({ type: 'warrant_exercise', warrantId: warrant!.id, shares, date: anyDay }),
      ],
      [
        'end of a grant or warrant',
        today,
        async () => {
          if (random(6)) return 'not now'
          const status = { status: 'cancelled' }
          await (random(2)
            ? db.from('sharewick_option_grants').update(status).eq('id', grant.id)
            : db.from('sharewick_warrants').update(status).match(own))
          return 'done'
        },
      ],
    ]
    const [what, day, act] = one(actions)
    const earlier = pastDays.filter((past) => past < day)
    const before = earlier.map(tableOn)
    const outcome = await act()
    if (outcome === 'done') done += 1
    now = await read()

    const told = new Map(first)
    for (const moved of now.ledger) {
      const { from, to } = movementOf(moved)
      if (from) told.set(from, (told.get(from) ?? 0) - moved.shares)
      if (to) told.set(to, (told.get(to) ?? 0) + moved.shares)
    }
    const back = sharesTakenBack(now.ledger)
    const cameFrom = (id: string) =>
      now.ledger
        .filter((moved) => moved.instrument_id === id && !isReversal(moved))
        .reduce((sum, moved) => sum + moved.shares - (back.get(moved.id) ?? 0), 0)
    const story = `${step}: ${what} on ${day}, ${outcome}`
    expect({
      story,
      past: earlier.map(tableOn),
      held: now.shareholders.map(({ id, shares: count }) => [id, count]),
      problems: capTableProblems(now),
      exercised: [...now.grants, ...now.warrants].map((row) => row.shares_exercised),
      converted: now.safes.map(({ status }) => status === 'converted'),
    }).toEqual({
      story,
      past: before,
      held: now.shareholders.map(({ id }) => [id, told.get(id) ?? 0]),
      problems: [],
      exercised: [...now.grants, ...now.warrants].map(({ id }) => cameFrom(id)),
      converted: now.safes.map(({ id }) => cameFrom(id) > 0),
    })
  }
  expect(done).toBeGreaterThan(15)
})

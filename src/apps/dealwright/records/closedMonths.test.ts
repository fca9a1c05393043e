/*
 * Runs against a real test backend and a local rate server to check that months once closed keep
 * their sums. The first test imports won deals whose euros it has added up itself, then changes
 * rates, currency and deals, and compares the page's sums with that ledger after each step. Its
 * steps build on one another, so their order matters. The second test checks which day's rate a
 * closed deal is given.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { readCsv } from '#lib/csv.ts'
import { addDays, localToday } from '#lib/day.ts'
import { amountsIn, type Deal, sumOf } from '#lib/deals/deal.ts'
import { closedIn, isWon } from '#lib/deals/figures.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { matchColumns } from '#lib/tables/fields.ts'
import { readRecords } from '#lib/tables/records.ts'
import { monthsAround } from '#lib/zone.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openJsonServer } from '../../../../tests/ground/jsonServer.ts'
import { dealFields } from '../import/importFields.ts'
import { planDeals } from '../import/planImport.ts'
import type { ChangingRows } from './crm.ts'
import { dealActions } from './dealActions.ts'
import { type DealRow, toDeal, toStage } from './rows.ts'

/** What one euro was worth on the day on which the workspace began. */
const firstRates: Record<string, number> = { EUR: 1, USD: 1.25, GBP: 0.8, CHF: 1.6 }
/**
 * The order matters: a currency's index goes into the amounts of the ledger.
 */
const currencies = Object.keys(firstRates)

let backend: TestBackend
let ann: TestUser
let workspaceId: string
/** As the service for exchange rates answers today. */
let rates = firstRates
/**
 * The last part of the path is the base, and all rates are divided by its own. For USD, EUR
 * becomes 1 / 1.25 = 0.8 and GBP 0.8 / 1.25 = 0.64. The variable is read at each request, so a new
 * value counts from the next one on.
 */
const service = await openJsonServer(({ path }) => {
  const base = path.split('/').at(-1)!
  const inBase = Object.entries(rates).map(([code, rate]) => [code, rate / rates[base]!])
  return { rates: Object.fromEntries(inBase) }
})

// The workspace has to exist before its currency can be set.
beforeAll(async () => {
  backend = await openTestBackend({ ALLOW_LOCAL_CALLS: 'true', EXCHANGE_RATE_SERVER: service.url })
  ann = await backend.user('ann')
  workspaceId = await backend.workspace(ann)
  await ann.client.rpc('dealwright_begin', { p_workspace_id: workspaceId }).throwOnError()
  await countIn('EUR')
})
afterAll(async () => {
  await backend.close()
  await service.close()
})

/**
 * Replaces the setting if there is one, so the currency can be switched back and forth.
 */
const countIn = (value: string) =>
  ann.client
    .from('dealwright_settings')
    .upsert(
      { workspace_id: workspaceId, key: 'currency', value },
      { onConflict: 'workspace_id,key' },
    )
    .throwOnError()

const rowsNow = async () =>
  (await ann.client.from('dealwright_deals').select().order('position').limit(1000).throwOnError())
    .data!

/** Opens the CRM: asks for rates, and lets the work that is due be done. */
async function open() {
  // Asked twice: the first call comes before the due work, and the second reads the rates that are
  // there after it.
  const ask = () => ann.client.rpc('dealwright_rates', { p_workspace_id: workspaceId })
  await ask().throwOnError()
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  const { data } = await ask().throwOnError()
  const into = data![0]!.base
  const today = Object.fromEntries(data!.map(({ currency, rate }) => [currency, rate]))
  return { into, amountOf: amountsIn(into, { into, of: today }) }
}

/**
 * The last month is left off, so that only finished ones are compared.
 */
const months = monthsAround('UTC', new Date(), 24).slice(0, -1)

/** What the page says was won in each finished month, to the cent. */
async function wonByMonth() {
  // Each look opens the CRM anew, so it sees the rates as they stand at that moment.
  const { amountOf } = await open()
  const deals = (await rowsNow()).filter((row) => !row.deleted_at).map(toDeal)
  const won = deals.filter(isWon)
  // A won deal without a rate would have no amount, so it fails here by itself instead of as a
  // wrong sum.
  expect(won.filter((deal) => amountOf(deal) === undefined)).toEqual([])
  return months.map((month) => sumOf(closedIn(won, month), amountOf).toFixed(2))
}

/** What a person does on the page, stored at once. */
async function actions() {
  // The rows are read when this is called. After changes are stored, call it again for actions
  // that know of them.
  const { data: stages } = await ann.client.from('dealwright_stages').select().order('position')
  const stored: PromiseLike<unknown>[] = []
  const deals = {
    rows: await rowsNow(),
    change({ added, changed }) {
      const table = ann.client.from('dealwright_deals')
      // A Supabase query is sent only once then is called, so the bare .then() starts each write
      // right away.
      const writes = [
        ...(added?.length
          ? [
              table
                .insert([...added])
                .throwOnError()
                .then(),
            ]
          : []),
        ...[...(changed ?? [])].map(([id, fields]) =>
          table
            .update(fields as never)
            .eq('id', id)
            .throwOnError()
            .then(),
        ),
      ]
      // The actions don't hand back every write, so all are collected here for stored() to wait
      // on.
      stored.push(...writes)
      return { undo: () => undefined, stored: Promise.all(writes).then(() => undefined) }
    },
  } satisfies ChangingRows<DealRow>
  const none = { rows: [], change: deals.change } as never
  const known = stages!.map(toStage)
  const all = dealActions({
    workspaceId,
    userId: ann.id,
    currency: 'EUR',
    deals,
    contacts: none,
    activities: none,
    stages: known,
    visibleContacts: [],
  })
  return { ...all, stages: known, stored: () => Promise.all(stored) }
}

it('says of every closed month what the ledger says, whatever happens since', async () => {
  // Two years by hand: in each month a deal of each currency was won, and one was lost.
  const lines = ['Deal name,Amount,Currency,Outcome,Close date,Company,Stage']
  // In the first month the amounts are 1000.4 EUR, 1100.4 USD, 1200.4 GBP and 1300.4 CHF. Divided
  // by their rates they give 1000.40 + 880.32 + 1500.50 + 812.75 = 4193.97 euros.
  const ledger = months.map(({ key }, n) => {
    let euros = 0
    currencies.forEach((currency, i) => {
      const amount = 1000 * (n + 1) + 100 * i + 0.4
      lines.push(`Order ${key} ${currency},${amount},${currency},won,${key}-28,Mill,Proposal`)
      euros += amount / firstRates[currency]!
    })
    // Lost deals stay out of the ledger, so counting one would show.
    lines.push(`Lost ${key},5000,USD,lost,${key}-15,Mill,Lead`)
    return euros.toFixed(2)
  })
  // Two equal lines, both expected to be added; they are merged further down.
  lines.push('Still open,7000,GBP,open,,Mill,Lead', 'Still open,7000,GBP,open,,Mill,Lead')

  const rows = readCsv(lines.join('\n'))
  const page = await actions()
  const { records, problems } = readRecords(rows, {
    fields: dealFields,
    match: matchColumns(rows[0]!, dealFields),
    conventions: { ...settleConventions(rows), dayOrder: 'month-first' },
    headerRow: 0,
  })
  expect(problems).toEqual([])
  const plan = planDeals(records, {
    contacts: [],
    deals: [],
    stages: page.stages,
    sources: [],
    people: [],
    currency: 'EUR',
    zone: 'UTC',
    stageOf: {},
  })
  // Nobody has asked for a rate yet: they come with the first look.
  expect(await page.importDeals(plan.rows)).toEqual({ added: lines.length - 1, known: 0 })
  expect(await wonByMonth()).toEqual(ledger)

  // A week of other rates, those of days in the past among them.
  for (let day = 1; day <= 7; day += 1) {
    // From day 1 to day 7 the dollar goes from 1.27 to 1.39, the pound from 0.79 to 0.73 and the
    // franc from 1.575 to 1.425.
    rates = { EUR: 1, USD: 1.25 + day / 50, GBP: 0.8 - day / 100, CHF: 1.6 - day / 40 }
    await backend.service.rpc('ledgra_store_fx_rates', {
      p_base_currency: 'EUR',
      p_source: 'daily',
      p_rates: rates,
    })
    // Days 60, 120 and so on up to 420 before today, which fall among the closed months.
    const past = {
      base_currency: 'EUR',
      source: 'daily',
      rate_date: addDays(localToday(), -60 * day),
    }
    await backend.service
      .from('ledgra_fx_rates')
      .insert({ ...past, quote_currency: 'USD', rate: rates.USD! })
      .throwOnError()
    await backend.service.rpc('dealwright_daily', { p_workspace_id: workspaceId }).throwOnError()
  }
  expect(await wonByMonth()).toEqual(ledger)
  const { data: kept } = await ann.client.from('dealwright_pipeline_snapshots').select('won_value')
  const total = ledger.reduce((sum, euros) => sum + Number(euros), 0)
  // Zero digits allow a difference of less than half a euro.
  expect(kept![0]!.won_value).toBeCloseTo(total, 0)

  // Another currency and back again.
  await countIn('GBP')
  const inPounds = await wonByMonth()
  expect(inPounds).not.toEqual(ledger)
  // Only today's pound changes; the months already counted in pounds must not follow it.
  rates = { ...rates, GBP: 0.5 }
  expect(await wonByMonth()).toEqual(inPounds)
  await countIn('EUR')
  expect(await wonByMonth()).toEqual(ledger)

  // Read once, before the merges, so the rows below keep the values they had here.
  const byTitle = Map.groupBy(await rowsNow(), ({ title }) => title)
  const merge = (primary: DealRow, other: DealRow) =>
    ann.client
      .rpc('dealwright_merge_deals', { p_primary_id: primary.id, p_duplicate_ids: [other.id] })
      .throwOnError()
  const [open1, open2] = byTitle.get('Still open')!
  // Both deals are open and belong to no closed month, so this merge must leave the ledger alone.
  await merge(open1!, open2!)
  expect(await wonByMonth()).toEqual(ledger)
  // Two orders that only look alike, merged and taken apart again.
  const order = (n: number, currency: string) =>
    byTitle.get(`Order ${months[n]!.key} ${currency}`)![0]!
  // These were won in different months, for 4100.4 and 5100.4 dollars, so merging them has to
  // change the sums.
  await merge(order(3, 'USD'), order(4, 'USD'))
  expect(await wonByMonth()).not.toEqual(ledger)
  const { data: merges } = await ann.client
    .from('dealwright_merges')
    .select('id')
    .order('created_at', { ascending: false })
  // Newest first, so this undoes the merge of the orders and not the earlier one of the open
  // deals.
  await ann.client.rpc('dealwright_undo_merge', { p_merge_id: merges![0]!.id }).throwOnError()
  expect(await wonByMonth()).toEqual(ledger)

  // Reopened for a correction, and closed again on its own day.
  const again = toDeal(order(20, 'CHF')) as Deal
  const reopened = await actions()
  reopened.closeDeal(again.id, 'open')
  await reopened.stored()
  expect((await rowsNow()).find(({ id }) => id === again.id)).toMatchObject({ outcome: 'open' })
  const closing = await actions()
  // With the old day passed along, the deal has to return to its month at its former worth.
  closing.closeDeal(again.id, 'won', 'Price', again.closedAt)
  await closing.stored()
  expect(await wonByMonth()).toEqual(ledger)
})

it('takes the rate of the nearest day that knows both currencies, if need be by a third one', async () => {
  const add = (rate_date: string, rates: object) =>
    backend.service
      .from('ledgra_fx_rates')
      .insert(
        Object.entries(rates).map(([quote_currency, rate]) => ({
          rate_date,
          base_currency: 'DKK',
          source: 'daily',
          quote_currency,
          rate: Number(rate),
        })),
      )
      .throwOnError()
  // The second day is nearer to the sale but has no SEK, so it can't lead to the workspace's
  // currency.
  await add('2025-03-01', { NOK: 1.5, SEK: 3 })
  await add('2025-04-01', { NOK: 9 })
  // A user and workspace of their own, so the other test's settings don't matter here.
  const ben = await backend.user('ben')
  const workspace_id = await backend.workspace(ben)
  await ben.client.rpc('dealwright_begin', { p_workspace_id: workspace_id }).throwOnError()
  const setting = { workspace_id, key: 'currency', value: 'SEK' }
  await ben.client.from('dealwright_settings').upsert(setting, { onConflict: 'workspace_id,key' })
  const { data: stage } = await ben.client.from('dealwright_stages').select().limit(1).single()
  const sold = { workspace_id, pipeline_id: stage!.pipeline_id, stage_id: stage!.id, title: 'Sold' }
  const { data } = await ben.client
    .from('dealwright_deals')
    .insert(
      ['NOK', 'DKK', 'SEK', 'XTS'].map((currency) => ({
        ...sold,
        currency,
        outcome: 'won',
        is_imported: true,
        closed_at: '2025-03-31T12:00:00Z',
      })),
    )
    .select('currency, closed_rate')
    .throwOnError()
  // From the first of March, one DKK is 3 SEK, and one NOK is 3 / 1.5 = 2 SEK by way of DKK. SEK
  // itself is 1, and XTS, which has no rate on either day, gets null.
  expect(Object.fromEntries(data.map((row) => [row.currency, row.closed_rate]))).toEqual({
    NOK: 2,
    DKK: 3,
    SEK: 1,
    XTS: null,
  })
})

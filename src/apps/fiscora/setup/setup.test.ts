import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { writersOf } from '#core/ui/notation.ts'
import type { Json } from '#lib/database.generated.ts'
import { countryOfSeat, findCountry, fiscalYearStartIn } from '#lib/ledger/countries.ts'
import type { BusinessAnswers } from '#lib/ledger/financeSettings.ts'
import { readLocaleSettings } from '#lib/ledger/localeSettings.ts'
import { usualNotation } from '#lib/notation.ts'
import type { JsonObject } from '#lib/read.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { financeFormats } from '../frame/formats.ts'
import { demoCompanies } from './demoCompanies.ts'
import { planCompany } from './planCompany.ts'
import { defaultAnswers, presetFromAnswers } from './preset.ts'

const entriesFor = (country: string, answers: Partial<BusinessAnswers> = {}) => {
  const all = { ...defaultAnswers, ...answers }
  return {
    name: ' Northwind ',
    legal_name: '',
    industry: '',
    tax_id: '',
    base_currency: findCountry(country)?.currency ?? 'USD',
    fiscal_year_start: fiscalYearStartIn(country),
    country,
    invoiceTemplate: 'classic',
    coaTemplateKey: presetFromAnswers(all).coaTemplateKey,
    answers: all,
  }
}

describe('what follows from the answers', () => {
  it.each<[Partial<BusinessAnswers>, string, string[], string[]]>([
    [{}, 'services', ['items', 'invoices'], ['stock', 'sales-orders', 'approvals', 'estimates']],
    [{ tracksInventory: true }, 'products', ['stock', 'packages', 'goods-receipts'], ['employees']],
    [{ businessKind: 'mixed' }, 'products', ['sales-orders'], ['stock', 'purchase-orders']],
    [{ businessKind: 'software' }, 'software', ['recurring-invoices'], ['sales-orders']],
    [{ businessKind: 'other', teamSize: 'medium' }, 'general', ['approvals', 'period-locks'], []],
    [{ wantsPortal: true, teamSize: 'small' }, 'services', [], ['approvals', 'projects']],
  ])('%o', (answers, chart, on, off) => {
    const preset = presetFromAnswers({ ...defaultAnswers, ...answers })
    expect(preset.coaTemplateKey).toBe(chart)
    expect(on.filter((key) => !preset.moduleEnabled[key])).toEqual([])
    expect(off.filter((key) => preset.moduleEnabled[key] !== false)).toEqual([])
  })

  it('says what was hidden from a business without goods', () => {
    expect(presetFromAnswers(defaultAnswers).summary).toEqual([
      'Inventory hidden — products & services list stays available',
    ])
  })
})

it.each([
  ['Ireland', 'IE'],
  ['Northern Ireland', 'GB'],
  ['Abu Dhabi Global Market (ADGM)', 'AE'],
  ['Berlin, Germany', 'DE'],
  ['New Jersey', 'US'],
])('finds the country of a seat: %s', (seat, country) => {
  expect(countryOfSeat(seat)).toBe(country)
})

let backend: TestBackend
let owner: TestUser
let viewer: TestUser
let workspaceId: string

beforeAll(async () => {
  backend = await openTestBackend()
  owner = await backend.user('owner')
  viewer = await backend.user('viewer')
  workspaceId = await backend.workspace(owner, [[viewer, 'viewer']])
})
afterAll(() => backend.close())

const setUp = async (
  plan: ReturnType<typeof planCompany>,
  {
    id = crypto.randomUUID() as string,
    who = owner,
    entries = [] as object[],
    place = workspaceId,
  } = {},
) =>
  who.client.rpc('ledgra_set_up_company', {
    p_company: { id, workspace_id: place, ...plan.company } as unknown as Json,
    p_accounts: plan.accounts as unknown as Json,
    p_tax_rates: plan.taxRates as unknown as Json,
    p_modules: plan.modules,
    p_entries: entries as Json,
  })

it.each([
  [
    'DE',
    { businessKind: 'products' },
    'EUR',
    1,
    ['VAT 19%', 'VAT 7%', 'VAT 0%'],
    '5410 Packaging',
    '-1.234,50 €',
    '05.03.2026',
  ],
  [
    'US',
    { businessKind: 'services' },
    'USD',
    1,
    ['No tax'],
    '4110 Project Fees',
    '-$1,234.50',
    '03/05/2026',
  ],
  [
    'GB',
    { businessKind: 'software' },
    'GBP',
    1,
    ['VAT 20%', 'VAT 5%', 'VAT 0%'],
    '2600 Deferred Revenue',
    '-£1,234.50',
    '05/03/2026',
  ],
  [
    'IN',
    { businessKind: 'other' },
    'INR',
    4,
    ['GST 18%', 'GST 5%', 'GST 0%'],
    '4100 Service Income',
    '-₹1,234.50',
    '05/03/2026',
  ],
  [
    'SE',
    { tracksInventory: true },
    'SEK',
    1,
    ['VAT 25%', 'VAT 12%', 'VAT 6%', 'VAT 0%'],
    '5410 Packaging',
    '-1\u202f234,50\u00a0SEK',
    '2026-03-05',
  ],
  ['SA', {}, 'SAR', 1, ['VAT 15%', 'VAT 0%'], '4110 Project Fees', undefined, undefined],
] as const)(
  'begins a company in %s with %o',
  async (country, answers, currency, month, rates, account, amount, day) => {
    const { data: company, error } = await setUp(planCompany(entriesFor(country, answers)), {
      // The first of a workspace says how all of it writes.
      place: await backend.workspace(owner),
    })
    expect(error).toBeNull()
    expect(company).toMatchObject({
      name: 'Northwind',
      legal_name: null,
      base_currency: currency,
      fiscal_year_start: month,
      address: { country },
      settings: {
        onboarding: { version: 1 },
        invoice_design: { templateId: 'classic', font: 'serif' },
      },
    })
    expect('einvoicing' in (company!.settings as object)).toBe(country === 'SA')
    if (amount) {
      const own = readLocaleSettings((company!.settings as JsonObject).locale)
      const formats = financeFormats(company, writersOf(own))
      expect([formats.money(-1234.5).replace('\u00a0€', ' €'), formats.day('2026-03-05')]).toEqual([
        amount,
        day,
      ])
    }

    const of = { company_id: company!.id }
    const db = owner.client
    const taxes = await db.from('ledgra_tax_rates').select().match(of).order('position')
    expect(taxes.data?.map(({ name }) => name)).toEqual(rates)
    const chart = (await db.from('ledgra_accounts').select().match(of)).data ?? []
    expect(chart.map(({ code, name }) => `${code} ${name}`)).toContain(account)
    const codeOf = (id: string | null | undefined) => chart.find((each) => each.id === id)?.code
    expect(codeOf(taxes.data?.[0]?.output_account_id)).toBe('2200')
    expect(codeOf(taxes.data?.[0]?.input_account_id)).toBe('1410')
    const numbers = await db.from('ledgra_number_sequences').select().match(of).order('prefix')
    expect(numbers.data?.map(({ prefix, next_number }) => prefix + next_number)).toEqual([
      'BILL-1001',
      'EXP-1001',
      'INV-1001',
      'JE-1001',
    ])
  },
)

it('leaves nothing of a set-up that fails, makes no second company, and refuses who may not', async () => {
  const id = crypto.randomUUID()
  const plan = planCompany(entriesFor('DE'))
  const twice = { ...plan, accounts: [...plan.accounts, ...plan.accounts.slice(0, 1)] }
  expect((await setUp(twice, { id })).error?.code).toBe('23505')
  expect((await owner.client.from('ledgra_companies').select().eq('id', id)).data).toEqual([])

  expect((await setUp(plan, { id })).data?.id).toBe(id)
  expect((await setUp(plan, { id })).data?.id).toBe(id)
  const { data } = await owner.client.from('ledgra_accounts').select('id').eq('company_id', id)
  expect(data).toHaveLength(plan.accounts.length)
  expect((await setUp(plan, { who: viewer })).error?.code).toBe('42501')
})

it.each(demoCompanies)('keeps believable books for $entries.name', async ({ entries, books }) => {
  for (const today of ['2026-01-01', '2026-08-31']) {
    const plan = planCompany(entries)
    const { data: company, error } = await setUp(plan, { entries: books(today) })
    expect(error).toBeNull()
    const of = { p_company_id: company!.id }
    const db = owner.client
    const checked = (await db.rpc('ledgra_check_books', of)).data as Record<string, unknown>[]
    for (const { key, booked, expected } of checked) expect(booked, String(key)).toBe(expected)
    const chart = (await db.from('ledgra_accounts').select().eq('company_id', company!.id)).data!
    // Money in the bank and goods in the shop never run out, and no day is ahead of its time.
    for (const code of ['1010', '1300']) {
      const p_account_ids = [chart.find((each) => each.code === code)!.id]
      const { data } = await db.rpc('ledgra_account_lines', { ...of, p_account_ids })
      const { lines } = data as { lines: { date: string; balance: number; description: string }[] }
      for (const { date, balance, description } of lines) {
        expect(date <= today).toBe(true)
        expect(balance, `${code} after ${description} on ${date}`).toBeGreaterThanOrEqual(0)
      }
    }
  }
})

it('writes amounts below zero as the company wants them', () => {
  const money = (locale: object) =>
    financeFormats(null, writersOf({ ...usualNotation, ...locale })).money(-1234.5)
  expect([
    money({ negative_style: 'paren' }),
    money({ negative_style: 'red', currency_position: 'suffix' }),
    money({ number_format: "1'234.56", currency_position: 'prefix_space' }),
  ]).toEqual(['($1,234.50)', '-1,234.50$', `-$\u00a01'234.50`])
})

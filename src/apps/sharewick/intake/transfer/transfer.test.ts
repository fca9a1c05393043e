import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { connect } from '#core/data/client.ts'
import { allRows, buildCapTable } from '#lib/equity/fullyDiluted.ts'
import { composeStakeholderNotes } from '#lib/notes/stakeholderProfile.ts'
import { readList, readObject } from '#lib/read.ts'
import { type Cell, textOf } from '#lib/tables/cells.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { matchColumns } from '#lib/tables/fields.ts'
import { readTableFile } from '#lib/tables/readTableFile.ts'
import { readRecords } from '#lib/tables/records.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestPeople,
} from '../../../../../tests/ground/backend.ts'
import type { Shareholder } from '../../records/shareholders.ts'
import { openSampleCompany } from '../../samples/openSampleCompany.ts'
import { detectCapTableProvider } from './detectProvider.ts'
import { buildFullExport, parseFullExport } from './fullExport.ts'
import { importProviderPayload } from './importRecords.ts'
import { fieldsIn } from './importShareholders.ts'
import { decisionKey, planImport } from './planImport.ts'
import { parseProviderExport } from './providerExports.ts'
import { readWorkbookSheets } from './providerFile.ts'
import { prepareRestore, restoreBackup, restoreEntities } from './restoreBackup.ts'
import { shareholdersCsv, shareholdersWorkbook } from './shareholderExports.ts'

const fileOf = (sheets: Record<string, Cell[][]>) => ({
  name: 'export.xlsx',
  sheets: Object.entries(sheets).map(([name, rows]) => ({ name, rows })),
})

function parse(
  sheets: Record<string, Cell[][]>,
  named?: Parameters<typeof parseProviderExport>[2],
) {
  const how = settleConventions(Object.values(sheets).flat())
  return parseProviderExport(readWorkbookSheets(fileOf(sheets)), how, named)
}

/** With odd headers, a European accountant's numbers, a total, and a row that nobody can read. */
const carta = {
  Stakeholders: [
    ['Stakeholder Name ', 'EMAIL', 'Relationship', 'Security Class', 'Total Shares', 'Cash Paid'],
    ['Ada Lind', 'ada@lind.io', 'Founder', 'Common', '4.000.000', '400,50'],
    ['Ada Lind', 'ada@lind.io', 'Founder', 'Series A Preferred', '10.000', '15.000,00'],
    ['Berg Ventures Fund I', '', 'VC', 'Series A Preferred', '990.000', '1.485.000,00'],
    ['Cy Young', '', 'Angel', 'Common', '1,5M', '0'],
    ['Total', '', '', '', '5.000.000', '1.500.400,50'],
  ],
  'Security classes': [
    ['Northwind, Inc., as of 31/03/2025'],
    [],
    ['Class Name', 'Authorized', 'Issued Shares', 'Issue Price', 'Liq Pref'],
    ['Common', '8.000.000', '4.000.000', '0,0001', '0'],
    ['Series A Preferred', '1.500.000', '1.000.000', '1,50', '2x'],
    ['Option Pool', '500.000', '0', '', ''],
  ],
  Financings: [
    ['Round Name', 'Close Date', 'Amount Raised', 'Pre-Money', 'PPS'],
    ['Series A', '31/03/2025', '1.500.000', '6.000.000', '1,50'],
  ],
  'Option grants': [
    ['Optionee', 'Quantity', 'Vested', 'Strike', 'Cliff', 'Grant Date'],
    ['Dee Dash', '120.000', '30.000', '0,25', '0', { text: '4/1/25', date: '2025-04-01' }],
    ['Ada Lind', '60.000', '', '0,25', '', ''],
  ],
  Transactions: [['Security ID', 'Issue Date']],
}

describe('another provider’s file', () => {
  it('is recognised by its sheets and headers', () => {
    const detect = (sheets: Record<string, Cell[][]>) =>
      detectCapTableProvider(readWorkbookSheets(fileOf(sheets)))
    expect(detect({ Stakeholders: [], Securities: [], Transactions: [] })).toEqual({
      provider: 'carta',
      confidence: 9 / 12.1,
      reasons: ['sheets: stakeholders, securities, transactions'],
    })
    expect(detect({ Sheet1: [['A'], ['1']] })).toEqual({
      provider: 'generic',
      confidence: 0.1,
      reasons: ['fallback'],
    })
  })

  it('keeps what it says, marks what it leaves open, and lists what can’t be read', () => {
    const { payload } = parse(carta)
    expect(
      payload.shareClasses.map((each) => [each.class_type, each.liquidation_preference]),
    ).toEqual([
      ['common', 0],
      ['preferred', 2],
      ['option_pool', 1],
    ])
    expect(payload.grants).toMatchObject([
      { grant_date: '2025-04-01', cliff_months: 0, vesting_period_months: 48 },
      {
        cliff_months: 12,
        assumed: ['grant_date', 'vesting_period_months', 'cliff_months', 'grant_type'],
      },
    ])
    expect(payload.problems).toEqual([
      { kind: 'shareholders', row: 5, field: 'Total Shares', text: '1,5M', reason: 'Not a number' },
      { kind: 'shareholders', row: 6, text: 'Total', reason: 'This line is a total' },
    ])
  })

  it.each([
    [
      'pulley',
      {
        Holders: [
          ['Holder', 'Class Name', 'Shares', 'Invested'],
          ['Ada', 'Common', '1,000', '(500)'],
        ],
        Options: [
          ['Holder', 'Granted Options', 'Vested Options'],
          ['Bo', '50', '10'],
        ],
      },
      {
        grants: [{ recipient_name: 'Bo', shares_granted: 50, grant_type: 'iso' }],
        shareholders: [],
      },
      [{ row: 2, field: 'Invested', reason: "Can't be negative" }],
    ],
    [
      'angellist',
      {
        Investors: [
          ['Investor Name', 'Investment Amount'],
          ['Syndicate 7', '$25,000.00'],
        ],
      },
      { shareholders: [{ name: 'Syndicate 7', type: 'angel', invested_amount: 25_000 }] },
      [],
    ],
  ])('of %s has its own sheets', (provider, sheets, records, problems) => {
    const { payload } = parse(sheets as Record<string, Cell[][]>)
    expect(payload).toMatchObject({ provider, ...records })
    expect(payload.problems).toMatchObject(problems)
  })
})

describe('in the database', () => {
  let backend: TestBackend
  let people: TestPeople
  let workspaceId: string
  beforeAll(async () => {
    backend = await openTestBackend()
    ;({ people, workspaceId } = await backend.people())
    connect(people.owner.client)
  })
  afterAll(() => backend.close())

  const recordsOf = async (companyId: string) => {
    const rows = async (
      table:
        | 'shareholders'
        | 'share_classes'
        | 'option_grants'
        | 'warrants'
        | 'safes'
        | 'funding_rounds',
    ) =>
      (await people.owner.client.from(`sharewick_${table}`).select().eq('company_id', companyId))
        .data as never[]
    return {
      shareholders: await rows('shareholders'),
      shareClasses: await rows('share_classes'),
      grants: await rows('option_grants'),
      warrants: await rows('warrants'),
      safes: await rows('safes'),
      rounds: await rows('funding_rounds'),
    }
  }
  const all = { shareClasses: true, shareholders: true, rounds: true, grants: true }

  it('imports a cap table once, with the sums of the file', async () => {
    const companyId = await backend.company(people.owner, workspaceId)
    const { payload } = parse(carta)
    const send = async () => {
      const plan = planImport(payload, await recordsOf(companyId), new Map())
      return importProviderPayload(companyId, payload, plan, all)
    }
    // 3 classes, 3 holdings, 1 round, 2 grants.
    expect(await send()).toEqual({ inserted: 9, skipped: 0 })
    expect(await send()).toEqual({ inserted: 0, skipped: 9 })

    const { shareholders, shareClasses, grants } = await recordsOf(companyId)
    const { issuedShares, fullyDilutedShares } = buildCapTable({
      shareholders,
      shareClasses,
      grants,
      today: '2027-01-01',
    })
    // 4,000,000 + 10,000 + 990,000, and the pool of 500,000, granted or not.
    expect([issuedShares, fullyDilutedShares]).toEqual([5_000_000, 5_500_000])
    const issued = shareClasses as { name: string; issued_shares: number }[]
    expect(issued.find(({ name }) => name === 'Series A Preferred')?.issued_shares).toBe(1_000_000)
  })

  it('asks before a list that is older than the last corrections brings anybody back', async () => {
    const companyId = await backend.company(people.owner, workspaceId)
    const { payload } = parse(carta)
    const send = async () => {
      const known = await recordsOf(companyId)
      const open = planImport(payload, known, new Map())
      const asked = (['shareholders', 'rounds', 'grants'] as const).flatMap((kind) =>
        open[kind]
          .filter(({ is }) => is === 'unsure')
          .map(({ record }) => decisionKey(kind, record.row)),
      )
      const plan = planImport(payload, known, new Map(asked.map((key) => [key, 'same'])))
      return {
        asked: asked.length,
        ...(await importProviderPayload(companyId, payload, plan, all)),
      }
    }
    await send()
    const { client } = people.owner
    const own = { company_id: companyId }
    const archived_at = '2026-12-31T12:00:00Z'
    await client
      .from('sharewick_shareholders')
      .update({ archived_at })
      .match({ ...own, name: 'Berg Ventures Fund I' })
    await client
      .from('sharewick_share_classes')
      .update({ name: 'Ordinary' })
      .match({ ...own, name: 'Common' })
    await client.from('sharewick_option_grants').update({ shares_granted: 77_777 }).match(own)
    await client.from('sharewick_funding_rounds').update({ name: 'First money' }).match(own)
    // Who was archived, who holds the renamed class, the round and two grants; the old name is a class again.
    expect(await send()).toEqual({ asked: 5, inserted: 1, skipped: 8 })
  })

  it('adds nothing when one record is refused, or when the caller may not write', async () => {
    const companyId = await backend.company(people.owner, workspaceId)
    const call = (person: TestPeople['owner'], shares: number) =>
      person.client.rpc('sharewick_import_records', {
        p_company_id: companyId,
        p_payload: {
          shareholders: [
            { name: 'Ada', shares: 5 },
            { name: 'Bo', shares },
          ],
        },
      })
    expect((await call(people.owner, -1)).error?.code).toBe('23514')
    for (const person of [people.viewer, people.stranger]) {
      expect((await call(person, 1)).error?.code).toBe('42501')
    }
    expect((await recordsOf(companyId)).shareholders).toEqual([])
  })

  it('restores a backup to the share', async () => {
    const { id, name } = await openSampleCompany('series-b', workspaceId)
    const backup = async (companyId: string) => {
      const { data, error } = await people.owner.client.rpc('sharewick_read_backup', {
        p_company_id: companyId,
      })
      if (error) throw error
      return parseFullExport(JSON.stringify(buildFullExport(readObject(data))))
    }
    const notes = composeStakeholderNotes('', { v: 1, kind: 'individual', id_number: 'P-4471' })
    const holders = people.owner.client.from('sharewick_shareholders')
    const { data: holder } = await holders.select('id').eq('company_id', id).limit(1).single()
    await holders.update({ notes }).eq('id', holder?.id ?? '')

    const { client } = people.owner
    const key = 'custom:00000000-0000-4000-8000-00000000abcd'
    await client.from('sharewick_studio_templates').insert({ company_id: id, key, template: {} })
    await client.from('sharewick_studio_drafts').insert({
      company_id: id,
      title: 'Grant for Ada',
      context: { doc_link_shareholder_id: holder?.id ?? '' },
      draft: { templateKey: key },
    })

    const saved = await backup(id)
    if (!saved.ok) throw new Error(saved.error)
    expect(Object.keys(saved.payload).slice(0, 8)).toEqual([
      'schema',
      'exported_at',
      'company',
      'share_classes',
      'shareholders',
      'funding_rounds',
      'option_grants',
      'warrants',
    ])
    expect(saved.payload.company).toMatchObject({ id, name })

    const companyId = await backend.company(people.owner, workspaceId, 'Restored')
    const prepared = prepareRestore(saved.payload, companyId)
    expect(prepared.leftOut).toEqual([])
    await restoreBackup(companyId, saved.payload, prepared, true)

    const tableOf = async (of: string) => {
      const { safes, ...records } = await recordsOf(of)
      const { data: company } = await people.owner.client
        .from('sharewick_companies')
        .select('option_pool_authorized')
        .eq('id', of)
        .single()
      const table = buildCapTable({
        ...records,
        convertibles: safes,
        today: '2027-01-01',
        asConverted: true,
        optionPoolAuthorized: company?.option_pool_authorized ?? 0,
      })
      return allRows(table)
        .map(({ id: _, shareholderId: __, ...figures }) => figures)
        .sort((a, b) => a.name.localeCompare(b.name))
    }
    const restored = await tableOf(companyId)
    expect(restored.length).toBeGreaterThan(5)
    expect(restored).toEqual(await tableOf(id))

    // No link leads back to the company that the backup came from.
    const again = await backup(companyId)
    expect(again).toMatchObject({
      payload: {
        shareholder_identities: [{ company_id: companyId, id_number: 'P-4471' }],
        studio_drafts: [{ title: 'Grant for Ada' }],
      },
    })
    // Whatever happened keeps its day. Records get new ids, and stand there since now.
    const lasting = (payload: object) => {
      const plain = JSON.stringify(payload).replace(
        /[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/g,
        '#',
      )
      return Object.fromEntries(
        restoreEntities.map(({ member, isHistory }) => [
          member,
          readList(readObject(JSON.parse(plain))[member])
            .map((row) => {
              const {
                updated_at: _,
                created_by: __,
                performed_by: ___,
                created_at,
                ...kept
              } = readObject(row)
              return JSON.stringify({ ...kept, ...(isHistory && { created_at }) })
            })
            .sort(),
        ]),
      )
    }
    expect(lasting(readObject(readObject(again).payload))).toEqual(lasting(saved.payload))

    const oldIds = JSON.stringify(saved.payload).match(/"id":"[0-9a-f-]{36}"/g) ?? []
    const text = JSON.stringify(again)
    expect(oldIds.filter((old) => text.includes(old.slice(6, -1)))).toEqual([])
    for (const { client } of [people.stranger, people.viewer]) {
      const { error } = await client.rpc('sharewick_read_backup', { p_company_id: id })
      expect(error?.code).toBe('42501')
    }
  })

  it('leaves out what hangs on a record that the backup lacks', () => {
    const payload = {
      schema: 'sharewick.full-export.v1' as const,
      shareholders: [{ id: 'h1', name: 'Ada', share_class_id: 'gone', created_at: 'then' }],
      option_grants: [
        { id: 'g1', recipient_name: 'Ada', shareholder_id: 'h1', share_class_id: null },
        { id: 'g2', recipient_name: 'Bo', shareholder_id: 'gone' },
      ],
      vesting_events: [{ id: 'v1', grant_id: 'g2', vest_date: '2027-01-01' }],
    }
    const { records, count, leftOut } = prepareRestore(payload, 'c1')
    const [holder] = records.shareholders ?? []
    expect(holder).toEqual({ id: holder?.id, name: 'Ada', share_class_id: null, company_id: 'c1' })
    expect(records.option_grants).toMatchObject([
      { shareholder_id: holder?.id, share_class_id: null },
    ])
    expect([count, leftOut]).toEqual([2, ['Grant "Bo"', 'Vesting event "2027-01-01"']])
  })
})

it('refuses what is no backup, and says what it is instead', () => {
  const errorOf = (text: string) => {
    const parsed = parseFullExport(text)
    return parsed.ok ? undefined : parsed.error
  }
  expect(errorOf('{')).toMatch(/^Invalid JSON file: ./)
  expect(errorOf('null')).toBe('Invalid JSON file: expected an object payload')
  const unsupported = 'Unsupported schema: expected "sharewick.full-export.v1", got '
  expect(errorOf('[]')).toBe(`${unsupported}"unknown"`)
  expect(errorOf('{"schema":"v2"}')).toBe(`${unsupported}"v2"`)
})

it('exports shareholders with their part of the company', async () => {
  const holder = (name: string, shares: number, archived_at: string | null = null) =>
    ({
      name,
      shares,
      archived_at,
      type: 'founder',
      email: null,
      invested_amount: 12.5,
      share_class_id: 'c',
    }) as Shareholder
  const classes = [{ id: 'c', name: 'Common' }]
  const [ada, bo] = [holder('Ada "A" Lind', 2), holder('Bo', 1)]
  expect(shareholdersCsv([ada, bo], classes)).toBe(
    'Name,Email,Type,Shares,Share Class,Invested Amount,Ownership %\n' +
      '"Ada ""A"" Lind","","founder","2","Common","12.5","66.67"\n"Bo","","founder","1","Common","12.5","33.33"',
  )
  expect(shareholdersCsv([holder('Ada', 0)], [])).toContain('"0","","12.5","0"')

  const blob = await shareholdersWorkbook([ada, bo, holder('Cy', 7, '2027-01-01')], classes, true)
  const [sheet] = readTableFile(new Uint8Array(await blob.arrayBuffer()), 'a.xlsx').sheets
  expect(sheet?.rows.map((row) => row.slice(6))).toEqual([
    ['Ownership %', 'Status', 'Archived At'],
    [{ text: '66.6667', number: 66.6667 }, 'Active'],
    [{ text: '33.3333', number: 33.3333 }, 'Active'],
    [{ text: '0', number: 0 }, 'Archived', '2027-01-01'],
  ])

  // Whoever was archived doesn't come back as a holder.
  const fields = fieldsIn('USD')
  const rows = sheet?.rows ?? []
  const { records, problems } = readRecords(rows, {
    fields,
    match: matchColumns(rows[0]!.map(textOf), fields),
    conventions: settleConventions(rows),
    headerRow: 0,
  })
  expect(records.map(({ values }) => [values.name, values.shares])).toEqual([
    ['Ada "A" Lind', 2],
    ['Bo', 1],
  ])
  expect(problems).toMatchObject([{ row: 4, reason: 'This shareholder was archived' }])
})

it('reads a German list with words behind its numbers', () => {
  const rows = [
    ['Gesellschafter', 'Anteile', 'Einlage'],
    ['Jörg', '1.200 Stück', '€ 5,50'],
    ['Summe', '1.200', ''],
  ]
  const fields = fieldsIn('EUR')
  const match = matchColumns(rows[0]!, fields)
  const conventions = settleConventions(rows, { decimal: ',' })
  const { records, problems } = readRecords(rows, { fields, match, conventions, headerRow: 0 })
  expect(records).toMatchObject([{ values: { name: 'Jörg', shares: 1200, invested_amount: 5.5 } }])
  expect(problems).toMatchObject([{ reason: 'This line is a total' }])
})

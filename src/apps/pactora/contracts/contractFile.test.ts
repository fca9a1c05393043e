/*
 * Checks that an export can be imported again without loss. Two contracts are written to CSV from
 * one workspace, read back with the code of the import, put into a second workspace and exported
 * from there. Comparing the two files covers all exported columns at once.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { Json } from '#core/data/client.ts'
import { contractImportFields as fields, importedContract } from '#lib/contracts/importContracts.ts'
import { readCsv } from '#lib/csv.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { matchColumns } from '#lib/tables/fields.ts'
import { readRecords } from '#lib/tables/records.ts'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'
import type { Contract } from '../records/contracts.ts'
import { exportContracts } from './exportContracts.ts'

/**
 * Holds the text of the latest export. The mock below fills it and write returns it, so each
 * export must be read before the next one.
 */
let file = ''
// Vitest moves this call above the imports. That works because file is touched only when
// saveTextFile is called, long after it was set up.
vi.mock('#core/files/saveTextFile.ts', () => ({
  saveTextFile: (_: string, text: string) => {
    file = text
  },
}))
let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it('takes contracts to another workspace as they are, whatever they wait for here', async () => {
  const ann = await backend.user('ann')
  const [here, there] = [await backend.workspace(ann), await backend.workspace(ann)]
  // Sorted by title, so that both workspaces give their rows in the same order and the files can
  // be compared as text.
  const write = async (workspaceId: string) => {
    const { data } = await ann.client
      .from('pactora_contracts')
      .select()
      .eq('workspace_id', workspaceId)
      .order('title')
      .throwOnError()
    await exportContracts(data as unknown as Contract[], 'csv')
    return file
  }
  // The values are picked to be hard on a CSV: a comma inside a tag, quotes, a semicolon, a line
  // break and a description that starts like a formula.
  const contract = {
    workspace_id: here,
    contract_type: 'lease',
    priority: 'high',
    value: 1234.5,
    currency: 'EUR',
    effective_date: '2026-02-01',
    expiration_date: '2028-01-31',
    notice_period_days: 90,
    // Agreed on by hand, and not the 90 days.
    renewal_notice_date: '2027-06-30',
    auto_renew: true,
    tags: ['Berlin, Mitte', 'rent'],
    description: '=SUM(1)\n"second" line; end',
  }
  // The titles add quotes, a comma and an umlaut. The statuses differ, since one is expected to
  // survive and the other is not.
  for (const each of [
    { ...contract, title: 'Büro "Nord", 2. OG', status: 'active' },
    { ...contract, title: 'Lager', status: 'negotiation' },
  ]) {
    await ann.client.from('pactora_contracts').insert(each).throwOnError()
  }
  const taken = await write(here)
  // Makes Lager wait for approval in the file only; the database here still has it in negotiation.
  const rows = readCsv(taken.replace('In negotiation', 'Waits for approval'))
  const { records, problems } = readRecords(rows, {
    fields,
    match: matchColumns(rows[0]!, fields),
    conventions: settleConventions(rows),
    headerRow: 0,
  })
  expect(problems).toEqual([])
  // The contracts are in EUR, so the USD passed along must not show up in the second export.
  await ann.client
    .rpc('pactora_import', {
      p_workspace_id: there,
      p_rows: records.map((record) => importedContract(record, 'USD')) as unknown as Json,
    })
    .throwOnError()
  // "active" comes through unchanged, while the contract that waited for approval arrives as a
  // draft. Everything else has to match to the letter.
  expect(await write(there)).toBe(taken.replace('In negotiation', 'Draft'))
})

/*
 * Runs export and import against a test backend and the list of suppressions against plain text.
 * The first test carries four readers from one workspace to another and compares the two exports,
 * so a field lost on either way shows up as a difference. The second writes a list and reads it
 * back, then reads a pasted one. The backend is opened once for the file and closed after the last
 * test.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { connect } from '#core/data/client.ts'
import { readCsv } from '#lib/csv.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { matchColumns, type TableField } from '#lib/tables/fields.ts'
import { readRecords } from '#lib/tables/records.ts'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'
import { readersFile } from './exportReaders.ts'
import { importReaders, readerFields } from './importReaders.ts'
import { readSuppressions, suppressionFile } from './suppressions.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it('takes readers to another workspace with all that is known of them, and writes to none who left', async () => {
  const ann = await backend.user('ann')
  connect(ann.client)
  const [here, there] = [await backend.workspace(ann), await backend.workspace(ann)]
  for (const workspace_id of [here, there]) {
    // Both workspaces need the field, as the readers carry a value for `city` and the second
    // export has to equal the first.
    const field = { workspace_id, name: 'city', label: 'City' }
    await ann.client.from('heraldo_custom_fields').insert(field).throwOnError()
  }
  // The values are picked to be awkward in a CSV: one tag holds a comma and the city an umlaut.
  // Only `gone` gets a bounce type.
  await backend.context.engine.asOwner((db) =>
    db.query(
      `insert into heraldo_subscribers (workspace_id, email, first_name, tags, custom_fields, engagement_score, lifecycle_stage, subscribed_at, bounce_type)
       select $1, name || '@x.example', name, '{"a, b",vip}', '{"city": "Köln"}', 42, 'engaged', '2025-03-01T10:00Z', case name when 'gone' then 'hard' end
       from unnest('{stays,left,spam,gone}'::text[]) name`,
      [here],
    ),
  )
  await backend.context.engine.asOwner((db) =>
    db.query(
      `insert into heraldo_suppressions (workspace_id, value, reason, source, created_at) values
         ($1, 'left@x.example', 'unsubscribed', 'reader', '2025-04-01T10:00Z'), ($1, 'spam@x.example', 'complaint', 'reader', '2025-04-02T10:00Z'),
         ($1, 'gone@x.example', 'hard_bounce', 'delivery', '2025-04-03T10:00Z')`,
      [here],
    ),
  )
  // Two of the three suppressions have the source `reader`, so `left` and `spam` get a leaving
  // date here while `gone` keeps none.
  await backend.context.engine.asOwner((db) =>
    db.query(
      `update heraldo_subscribers r set unsubscribed_at = s.created_at from heraldo_suppressions s where s.value = r.email and s.source = 'reader'`,
    ),
  )
  const file = await readersFile(here)
  const rows = readCsv(file)
  // The custom field is added under the key `custom.city`, beside the built-in ones, so that its
  // column finds a match too.
  const fields: TableField[] = [...readerFields, { key: 'custom.city', label: 'City' }]
  const { records, problems } = readRecords(rows, {
    fields,
    match: matchColumns(rows[0]!, fields),
    conventions: settleConventions(rows),
    headerRow: 0,
  })
  expect(problems).toEqual([])
  await importReaders(records, {
    workspaceId: there,
    fileName: 'subscribers.csv',
    mode: 'skip',
    tags: [],
    onProgress: () => {},
  })
  expect(await readersFile(there)).toBe(file)
  // The comparison above would also hold if both files had left this word out.
  expect(file).toContain('unsubscribed')
})

it('reads the list of those who get no mail as it was written, and what is pasted as chosen', () => {
  const entries = [
    {
      entry_type: 'email',
      value: 'left@x.example',
      reason: 'unsubscribed',
      notes: 'by phone, "now"',
    },
    { entry_type: 'domain', value: 'x.example', reason: 'legal', notes: null },
  ]
  // The date is filled in only because the file has a column for it; `readSuppressions` doesn't
  // return it, so the entries compare without it.
  const file = suppressionFile(entries.map((entry) => ({ ...entry, created_at: '' })) as never)
  expect(readSuppressions(file, 'email', 'manual')).toEqual(entries)
  // Three pasted addresses become two: the capital A is lowered first, which makes the last one a
  // duplicate.
  expect(readSuppressions('A@x.example; b@x.example,a@x.example', 'email', 'manual')).toEqual([
    { entry_type: 'email', value: 'a@x.example', reason: 'manual', notes: null },
    { entry_type: 'email', value: 'b@x.example', reason: 'manual', notes: null },
  ])
})

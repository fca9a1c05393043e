import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { readAll } from '#core/data/readAll.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { writeCsv } from '#lib/csv.ts'
import { readObject } from '#lib/read.ts'

const columns = [
  'email',
  'first_name',
  'last_name',
  'phone',
  'tags',
  'engagement_score',
  'lifecycle_stage',
  'subscribed_at',
] as const

/** Every reader of the workspace as a file, with all that is known of them. */
export async function exportReaders(workspaceId: string): Promise<void> {
  const further = supabase.from('heraldo_custom_fields').select('name').order('label')
  const fields = (dataOf(await further.eq('workspace_id', workspaceId)) ?? []).map(
    ({ name }) => name,
  )
  const rows = await readAll((from, to) =>
    supabase
      .from('heraldo_subscribers')
      .select(`${columns.join()}, custom_fields` as '*')
      .eq('workspace_id', workspaceId)
      .order('email')
      .order('id')
      .range(from, to),
  )
  const cells = rows.map((row) => [
    ...columns.map((column) =>
      column === 'tags' ? row.tags.join('; ') : String(row[column] ?? ''),
    ),
    ...fields.map((name) => String(readObject(row.custom_fields)[name] ?? '')),
  ])
  saveTextFile('subscribers.csv', writeCsv([[...columns, ...fields], ...cells]))
}

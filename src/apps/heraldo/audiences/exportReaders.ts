import { supabase } from '#core/data/client.ts'
import { readAll } from '#core/data/readAll.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { writeCsv } from '#lib/csv.ts'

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

/** Every reader of the workspace as a file. */
export async function exportReaders(workspaceId: string): Promise<void> {
  const rows = await readAll((from, to) =>
    supabase
      .from('heraldo_subscribers')
      .select(columns.join() as '*')
      .eq('workspace_id', workspaceId)
      .order('email')
      .order('id')
      .range(from, to),
  )
  const cells = rows.map((row) =>
    columns.map((column) => (column === 'tags' ? row.tags.join('; ') : String(row[column] ?? ''))),
  )
  saveTextFile('subscribers.csv', writeCsv([[...columns], ...cells]))
}

/*
 * Writes a workspace's readers as CSV, with their custom fields and, for those who get no mail,
 * since when and why. Three lists are loaded side by side and joined in memory, the suppressions
 * by address and the custom fields by name.
 */
import { supabase } from '#core/data/client.ts'
import { readAll } from '#core/data/readAll.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { writeCsv } from '#lib/csv.ts'
import { readObject } from '#lib/read.ts'
import { writeTags } from '#lib/tagText.ts'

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

/** Every reader of the workspace as a file, which another workspace reads: whoever left stays away there, too. */
export async function readersFile(workspaceId: string): Promise<string> {
  // The lists arrive range by range, so each order ends with the id: rows with equal labels could
  // otherwise change places between two ranges and be doubled or lost.
  const [readers, custom, stopped] = await Promise.all([
    readAll((from, to) =>
      supabase
        .from('heraldo_subscribers')
        .select()
        .eq('workspace_id', workspaceId)
        .order('email')
        .order('id')
        .range(from, to),
    ),
    readAll((from, to) =>
      supabase
        .from('heraldo_custom_fields')
        .select('id, name')
        .eq('workspace_id', workspaceId)
        .order('label')
        .order('id')
        .range(from, to),
    ),
    readAll((from, to) =>
      supabase
        .from('heraldo_suppressions')
        .select('id, value, reason, created_at')
        .match({ workspace_id: workspaceId, entry_type: 'email' })
        .order('id')
        .range(from, to),
    ),
  ])
  const reasons = new Map(stopped.map((entry) => [entry.value, entry]))
  const names = custom.map(({ name }) => name)
  const rows = readers.map((reader) => {
    const entry = reasons.get(reader.email.toLowerCase())
    // The reader's own date goes before that of the suppression. With a date but no entry the
    // reason is "manual"; with neither, both cells stay empty.
    const since = reader.unsubscribed_at ?? entry?.created_at
    const own = readObject(reader.custom_fields)
    return [
      ...columns.map((column) =>
        column === 'tags' ? writeTags(reader.tags) : String(reader[column] ?? ''),
      ),
      since ?? '',
      since ? (entry?.reason ?? 'manual') : '',
      ...names.map((name) => String(own[name] ?? '')),
    ]
  })
  // The header has to keep the order in which each row's cells were put together above.
  return writeCsv([[...columns, 'stopped_at', 'stopped_because', ...names], ...rows])
}

export const exportReaders = async (workspaceId: string): Promise<void> =>
  saveTextFile('subscribers.csv', await readersFile(workspaceId))

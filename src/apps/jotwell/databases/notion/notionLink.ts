import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { pageSettings } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readNumber, readObject, readText } from '#lib/read.ts'

/** Which database in Notion a table follows, and since when. */
export const notionLink = (databaseId: string) =>
  tableQuery({
    key: ['notion-link', databaseId],
    tables: ['notion_database_links'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('notion_database_links')
          .select('notion_database_id, last_synced_at')
          .eq('database_id', databaseId)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

/** Whether the workspace has a token. Which one it is nobody reads. */
export const notionConnection = (workspaceId: string) =>
  tableQuery({
    key: ['notion-connection', workspaceId],
    tables: ['notion_connections'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('notion_connections')
          .select('workspace_id, updated_at')
          .eq('workspace_id', workspaceId)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

/** The id in the address of a database in Notion, or an id as it stands. */
export function readNotionId(text: string): string | undefined {
  const [path] = text.trim().split(/[?#]/)
  const hex = /([\da-f]{32})$/i.exec(path!.replaceAll('-', ''))?.[1]
  return hex?.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5').toLowerCase()
}

/** Brings the changes from Notion over, or all of it, and says what that did. */
export async function syncFromNotion(databaseId: string, force: boolean): Promise<string> {
  const { data } = await supabase.auth.getSession()
  if (!data.session) throw new Error('Not authenticated')
  const address = `${pageSettings().url}/functions/v1/notion-sync?action=sync-database`
  const response = await fetch(address, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${data.session.access_token}`,
    },
    body: JSON.stringify({ databaseId, force }),
  })
  const answer = readObject(await response.json().catch(() => undefined))
  if (!response.ok) {
    throw new Error(readText(answer.error, '') || `Sync failed (${response.status})`)
  }
  if (answer.upToDate === true) return 'Already up to date with Notion'
  if (force) return `Full re-sync complete (${readNumber(answer.rowCount, 0)} rows)`
  const changes = readNumber(answer.changedRows, 0)
  return `Synced ${changes} change${changes === 1 ? '' : 's'} from Notion`
}

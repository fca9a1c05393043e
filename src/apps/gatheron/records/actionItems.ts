/*
 * Reads and changes the action items that belong to recordings. A workspace's list is fetched page
 * by page along with each item's recording, while `recordedItems` serves the items of a single
 * recording. `updateActionItem` sends its changes through `withCompletion` first, so that status
 * and completion time agree.
 */
import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type ActionItem = Row<'gatheron_action_items'>
export interface ListedItem extends ActionItem {
  recording: { title: string; workspace_id: string }
}

export const actionItemsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['gatheron-action-items', workspaceId ?? null],
    tables: ['gatheron_action_items', 'gatheron_recordings'],
    enabled: Boolean(workspaceId),
    // An item has no workspace of its own here, so it is filtered by its recording's. `!inner`
    // makes that filter drop the item itself instead of merely emptying `recording`. Ordering by
    // id as well settles equal times; without it, a row could turn up on two pages or on none.
    read: (signal): Promise<ListedItem[]> =>
      readAll((from, to) =>
        supabase
          .from('gatheron_action_items')
          .select('*, recording:gatheron_recordings!inner(title, workspace_id)')
          .eq('recording.workspace_id', workspaceId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

export const recordedItems = defineRecords({
  table: 'gatheron_action_items',
  key: 'gatheron-recorded-items',
  scope: 'recording_id',
  order: [['created_at', 'asc']],
  messages: { added: 'Action item added', removed: 'Action item deleted' },
})

/** What else changes with an item: it is done from the moment on which somebody says so. */
export function withCompletion(
  updates: RowChange<'gatheron_action_items'>,
): RowChange<'gatheron_action_items'> {
  const now = new Date().toISOString()
  if (updates.status === undefined) return { ...updates, updated_at: now }
  // Done without a time gets the present one, and done with a time keeps it. Any other status
  // clears it, so an item that is reopened carries no old completion.
  const completed_at = updates.status === 'done' ? (updates.completed_at ?? now) : null
  return { ...updates, completed_at, updated_at: now }
}

/**
 * `single()` answers with an error if no row was changed, so an unknown id isn't taken for a
 * success.
 */
export const updateActionItem = (id: string, updates: RowChange<'gatheron_action_items'>) =>
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('gatheron_action_items')
          .update(withCompletion(updates))
          .eq('id', id)
          .select()
          .single(),
      ),
    changes: ['gatheron_action_items'],
    failure: 'Update failed',
  })

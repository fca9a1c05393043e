/*
 * Reads, changes and orders the marks of the current workspace. Two queries read the same table,
 * one for all the logos and one for a single app's icons, and both name that table as their
 * source. Changes go through write, which is told the same table name. New marks come from server
 * functions instead: useDrawing calls one, then refreshes the table, so the drawn logo arrives
 * through the queries and not from the call's result.
 */
import { useQuery } from '@tanstack/react-query'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { type BodyOf, callFunction } from '#core/data/functions.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

export type EmblaroLogo = Row<'emblaro_logos'>

const table = 'emblaro_logos'

const logosOf = (workspaceId: string | undefined) =>
  tableQuery<EmblaroLogo[]>({
    key: ['emblaro-logos', workspaceId ?? null],
    tables: [table],
    enabled: Boolean(workspaceId),
    // Reads in ranges, so the order has to be the same for every request. The id settles ties
    // between equal times; without it a row could turn up in two ranges or in none.
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from(table)
          .select('*')
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/**
 * Turns a missing workspace into an error before anything is sent.
 */
const needed = (workspaceId: string | undefined): string => {
  if (!workspaceId) throw new Error('No workspace')
  return workspaceId
}

/**
 * Leaves out workspace_id, which useDrawing fills in, so a screen cannot order for another
 * workspace.
 */
type LogoOrder = Omit<BodyOf<'emblaro-generate'>, 'workspace_id'>
type IconOrder = Omit<BodyOf<'emblaro-regenerate-icon'>, 'workspace_id'>
/**
 * The id picks the row, and the three other fields are all that can be changed this way. The
 * drawing itself is not among them.
 */
type LogoChange = Pick<EmblaroLogo, 'id'> &
  Partial<Pick<EmblaroLogo, 'name' | 'is_favorite' | 'is_public'>>

/** The marks that were drawn for the workspace, its apps' icons included. */
export function useLogos() {
  const workspaceId = useWorkspace().currentWorkspace?.id
  const query = useQuery(logosOf(workspaceId))
  return {
    query,
    logos: query.data ?? [],
    isLoading: query.isLoading,
    // Takes only the id and does not ask first. The confirmation belongs to the caller.
    deleteLogo: (id: string) =>
      write({ changes: [table], success: 'Logo deleted', run: () => removeRow(table, id) }),
    // Splits off the id so that it is not written: { id, is_favorite: true } updates is_favorite
    // alone. Asking for a single row makes an update that matched none an error, and gives the
    // caller the row as the database left it.
    updateLogo: ({ id, ...changed }: LogoChange) =>
      write({
        changes: [table],
        // One that is shown for the first time gets its short name from the database.
        run: async () =>
          dataOf(await supabase.from(table).update(changed).eq('id', id).select().single())!,
      }),
  }
}

/** The icons that were drawn for one app, the latest first. */
export function useIconHistory(appId: string | undefined) {
  const workspaceId = useWorkspace().currentWorkspace?.id
  // The app's id sits inside the metadata column and is compared as text. Needs both the workspace
  // and the app, and stops at the latest 100 icons. Until the data arrives the history is an empty
  // list.
  const { data = [], isLoading } = useQuery(
    tableQuery<EmblaroLogo[]>({
      key: ['emblaro-icon-history', workspaceId ?? null, appId ?? null],
      tables: [table],
      enabled: Boolean(workspaceId && appId),
      read: async (signal) =>
        dataOf(
          await supabase
            .from(table)
            .select('*')
            .eq('workspace_id', workspaceId ?? '')
            .eq('metadata->>app_id', appId ?? '')
            .order('created_at', { ascending: false })
            .order('id')
            .limit(100)
            .abortSignal(signal),
        ) ?? [],
    }),
  )
  return { history: data, isLoading }
}

type Drawing = 'emblaro-generate' | 'emblaro-regenerate-icon'

/** Has a mark drawn for the workspace, and keeps it. Whoever stops it or closes its screen gets none, and pays none. */
function useDrawing<Order extends object>(name: Drawing, success: string, onDrawn: () => void) {
  const workspaceId = useWorkspace().currentWorkspace?.id
  return useAiCall(
    async (order: Order, signal) => {
      // The workspace is spread in last, so it wins over anything of that name in the order.
      const body = { ...order, workspace_id: needed(workspaceId) }
      // The cast is needed because the type of the body depends on which function is named. The
      // two hooks below pair each name with its order type, and keep callers to it.
      return (await callFunction(name, body as never, signal)).logo
    },
    () => {
      // Not awaited, so the message and the closing of the screen do not wait for the lists to
      // reload.
      void refreshTables([table])
      toast.success(success)
      onDrawn()
    },
  )
}

/**
 * Gives the name of the function and its order type together. They have to match, as the cast in
 * useDrawing hides a mix-up from the compiler.
 */
export const useGenerateLogo = (onDrawn: () => void) =>
  useDrawing<LogoOrder>('emblaro-generate', 'Logo generated!', onDrawn)

export const useRegenerateIcon = (onDrawn: () => void) =>
  useDrawing<IconOrder>('emblaro-regenerate-icon', 'Icon regenerated!', onDrawn)

/** What people often ask for. */
export const logoStyles = [
  { value: 'modern', label: 'Modern' },
  { value: 'geometric', label: 'Geometric' },
  { value: 'minimal', label: 'Minimal' },
  { value: 'playful', label: 'Playful' },
  { value: 'classic', label: 'Classic' },
  { value: 'hand-drawn', label: 'Hand-drawn' },
  { value: 'duotone', label: 'Two tones' },
]

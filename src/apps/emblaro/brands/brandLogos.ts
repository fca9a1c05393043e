/*
 * Reads and changes the logos a workspace has chosen for brands, one row for each workspace and
 * brand name. The hook loads the rows through a query and turns them into a map for lookup by
 * name. Saving goes through storeChoice, which first makes sure that the picture lies in the
 * workspace's own storage and then has storeRow write its address. Saving and deleting run inside
 * write, with the table named as changed, while storeRow by itself only touches the database.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf, toBackendError } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { readPicture } from '#core/files/readPicture.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { cleanLogo, fileNameFor, isStoredLogo, storeBrandLogo } from './storeBrandLogo.ts'

export type BrandLogoOverride = Row<'emblaro_brand_logo_overrides'>
export type LogoSource = 'wikipedia' | 'brandfetch' | 'google' | 'manual'

export interface LogoChoice {
  brandName: string
  selectedUrl: string
  source: LogoSource
  /** Takes away a white ground. */
  cutsWhite?: boolean
}

const table = 'emblaro_brand_logo_overrides'

const overridesOf = (workspaceId: string | undefined) =>
  tableQuery<BrandLogoOverride[]>({
    key: ['brand-logo-overrides', workspaceId ?? null],
    tables: [table],
    enabled: Boolean(workspaceId),
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from(table)
          .select('*')
          .eq('workspace_id', workspaceId ?? '')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** Stores a workspace's choice with a copy of its picture, silently. */
export async function storeChoice(
  workspaceId: string,
  userId: string,
  { brandName, selectedUrl, source, cutsWhite = false }: LogoChoice,
): Promise<void> {
  // A picture that already lies with the workspace keeps its address unless its white is to be
  // cut. Otherwise it is read, cleaned and uploaded, and the new address is used. The row comes
  // last, so a failed read or upload leaves the earlier choice in place.
  const address =
    isStoredLogo(workspaceId, selectedUrl) && !cutsWhite
      ? selectedUrl
      : await storeBrandLogo(
          workspaceId,
          brandName,
          await cleanLogo(await readPicture(selectedUrl, workspaceId), cutsWhite),
          fileNameFor(brandName, selectedUrl),
        )
  await storeRow(workspaceId, userId, brandName, address, source)
}

export async function storeRow(
  workspaceId: string,
  userId: string,
  brandName: string,
  address: string,
  source: LogoSource,
): Promise<void> {
  const row = {
    workspace_id: workspaceId,
    brand_name: brandName,
    selected_url: address,
    source,
    created_by: userId,
  }
  // These two columns identify a row, so a second choice for the same brand overwrites the first
  // one instead of standing beside it.
  const onConflict = 'workspace_id,brand_name'
  dataOf(await supabase.from(table).upsert(row, { onConflict }).select('id').single())
}

/** The logos that the current workspace chose for outside brands. */
export function useBrandLogoOverrides() {
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  const workspaceId = currentWorkspace?.id
  const query = useQuery(overridesOf(workspaceId))
  const overrides = query.data ?? []
  // Depends on query.data and not on overrides, because the fallback is a new array on each render
  // and would rebuild the map each time while nothing is loaded.
  const overrideMap = useMemo(
    () => new Map((query.data ?? []).map((row) => [row.brand_name, row])),
    [query.data],
  )
  /** A run saves many, and so one message stands for the latest. */
  const message = { id: 'logo-saved' }
  const saveOverride = (choice: LogoChoice) =>
    write({
      changes: [table],
      failure: false,
      run: async () => {
        try {
          if (!workspaceId || !user) throw new Error('No workspace')
          await storeChoice(workspaceId, user.id, choice)
          toast.success('Logo saved', message)
        } catch (error) {
          // The name is changed here because message already holds the shared toast id. The error
          // is thrown again after the toast, so that the run still counts as failed.
          const { message: description } = toBackendError(error)
          toast.error('Failed to save logo', { ...message, description })
          throw error
        }
      },
    })
  const deleteOverride = (brandName: string) =>
    write({
      changes: [table],
      success: 'Override removed',
      run: async () => {
        if (!workspaceId) throw new Error('No workspace')
        const gone = await supabase
          .from(table)
          .delete()
          .eq('workspace_id', workspaceId)
          .eq('brand_name', brandName)
          .select('id')
        // A delete that matches no row is no error to the database, so the returned ids are what
        // tells whether something was removed.
        if (dataOf(gone)?.length === 0)
          throw new Error('Only editors of this workspace can do that.')
      },
    })
  return {
    query,
    overrides,
    overrideMap,
    getOverride: (brandName: string) => overrideMap.get(brandName),
    saveOverride,
    deleteOverride,
    isLoading: query.isLoading,
  }
}

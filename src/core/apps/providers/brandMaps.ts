import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

export type AddressMap = ReadonlyMap<string, string>

const brandIcons = tableQuery<AddressMap>({
  key: ['retrivo-icon-map'],
  tables: ['retrivo_brands'],
  staleTime: 5 * 60_000,
  read: async (signal) => {
    // Oldest first: of two icons for one domain the one fetched last stays.
    const rows = await readAll((from, to) =>
      supabase
        .from('retrivo_brands')
        .select('domain, icon_url')
        .not('icon_url', 'is', null)
        .order('updated_at')
        .order('id')
        .range(from, to)
        .abortSignal(signal),
    )
    return new Map(
      rows.flatMap(({ domain, icon_url }) => (domain && icon_url ? [[domain, icon_url]] : [])),
    )
  },
})

const logoChoices = (workspaceId: string | undefined) =>
  tableQuery<AddressMap>({
    key: ['brand-logo-overrides-map', workspaceId ?? null],
    tables: ['emblaro_brand_logo_overrides'],
    enabled: Boolean(workspaceId),
    staleTime: 2 * 60_000,
    read: async (signal) => {
      const rows = await readAll((from, to) =>
        supabase
          .from('emblaro_brand_logo_overrides')
          .select('brand_name, selected_url')
          .eq('workspace_id', workspaceId ?? '')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      )
      return new Map(rows.map(({ brand_name, selected_url }) => [brand_name, selected_url]))
    },
  })

/** Fetched icons by domain; nothing while they load or when they can't be read. */
export const useBrandIconMap = (): AddressMap | undefined => useQuery(brandIcons).data

const none: AddressMap = new Map()

/** The logos that the current workspace chose, by brand name. */
export function useBrandLogoOverrideMap(): AddressMap {
  const { currentWorkspace } = useWorkspace()
  return useQuery(logoChoices(currentWorkspace?.id)).data ?? none
}

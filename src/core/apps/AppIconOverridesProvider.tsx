import { useQuery } from '@tanstack/react-query'
import { createContext, type FunctionComponent, type ReactNode, useContext, useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { imageAddress } from './imageAddress.ts'
import { OverrideImageIcon, OverrideSvgIcon } from './overrideIcons.tsx'

/** An icon that a workspace gave to an app. */
export type AppIconOverride = Pick<
  Row<'emblaro_icon_overrides'>,
  'app_id' | 'override_type' | 'image_url' | 'svg_code' | 'color_primary'
>

type OverriddenIcon = FunctionComponent<{ className?: string }>

interface AppIconOverrides {
  /** The workspace's own icon for an app, or nothing: then the app's usual icon is shown. */
  getOverriddenIcon: (appId: string) => OverriddenIcon | undefined
  /** The workspace's colour for an app, or nothing. */
  getBrandColor: (appId: string) => string | undefined
  isLoaded: boolean
  /** As they are stored, their drawings cleaned. */
  overrides: readonly AppIconOverride[]
}

const AppIconOverridesContext = createContext<AppIconOverrides>({
  getOverriddenIcon: () => undefined,
  getBrandColor: () => undefined,
  isLoaded: false,
  overrides: [],
})

export const useAppIconOverrides = () => useContext(AppIconOverridesContext)

const overridesOf = (workspaceId: string | undefined) =>
  tableQuery<AppIconOverride[]>({
    key: ['icon-overrides-global', workspaceId ?? null],
    tables: ['emblaro_icon_overrides'],
    enabled: Boolean(workspaceId),
    staleTime: 5 * 60_000,
    read: async (signal) => {
      const rows = dataOf(
        await supabase
          .from('emblaro_icon_overrides')
          .select('app_id, override_type, image_url, svg_code, color_primary')
          .eq('workspace_id', workspaceId ?? '')
          .in('override_type', ['image', 'svg'])
          .abortSignal(signal),
      )
      return cleanDrawings(rows ?? [])
    },
  })

/** The cleaner loads only where a workspace has drawings of its own. */
async function cleanDrawings(rows: AppIconOverride[]): Promise<AppIconOverride[]> {
  if (!rows.some(({ svg_code }) => svg_code)) return rows
  const { sanitizeSvgMarkup } = await import('./sanitizeSvgMarkup.ts')
  return rows.map((row) => ({ ...row, svg_code: sanitizeSvgMarkup(row.svg_code) ?? null }))
}

function iconOf({
  override_type,
  image_url,
  svg_code,
}: AppIconOverride): OverriddenIcon | undefined {
  if (override_type === 'image') {
    const url = imageAddress(image_url)
    return url ? (props) => <OverrideImageIcon url={url} {...props} /> : undefined
  }
  return svg_code ? (props) => <OverrideSvgIcon markup={svg_code} {...props} /> : undefined
}

/** Serves the icons and colours that the current workspace has given to the suite's apps. */
export function AppIconOverridesProvider({ children }: { children: ReactNode }) {
  const { currentWorkspace } = useWorkspace()
  const { data: rows, isSuccess } = useQuery(overridesOf(currentWorkspace?.id))

  // Built once for each answer, so that an icon on the page costs only a look-up.
  const value = useMemo<AppIconOverrides>(() => {
    const icons = new Map(rows?.map((row) => [row.app_id, iconOf(row)]))
    const colors = new Map(rows?.map((row) => [row.app_id, row.color_primary || undefined]))
    return {
      getOverriddenIcon: (appId) => icons.get(appId),
      getBrandColor: (appId) => colors.get(appId),
      isLoaded: isSuccess,
      overrides: rows ?? [],
    }
  }, [rows, isSuccess])
  return <AppIconOverridesContext value={value}>{children}</AppIconOverridesContext>
}

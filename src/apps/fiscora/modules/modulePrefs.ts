import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { readObject } from '#lib/read.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { financeModules } from '../frame/sections.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { isModuleVisible, type ModuleSwitches, noSwitches, switchesFor } from './modules.ts'

type ModulePrefs = Row<'ledgra_module_prefs'>

/** What a user has switched on in a company; without a company, what counts while none is open. */
export const modulePrefsOf = (userId: string | undefined, companyId: string | null) =>
  tableQuery<ModulePrefs | null>({
    key: ['fiscora-module-prefs', userId ?? null, companyId],
    tables: ['ledgra_module_prefs'],
    enabled: Boolean(userId),
    read: async () => {
      const own = supabase
        .from('ledgra_module_prefs')
        .select()
        .eq('user_id', userId ?? '')
      const query = companyId ? own.eq('company_id', companyId) : own.is('company_id', null)
      return dataOf(await query.maybeSingle())
    },
  })

type Switches = Record<string, boolean | null>

const readSwitches = (prefs: ModulePrefs | null | undefined): ModuleSwitches =>
  prefs
    ? {
        enabled: readObject(prefs.enabled) as ModuleSwitches['enabled'],
        developerMode: prefs.developer_mode,
      }
    : noSwitches

/** The modules as the user has switched them in the active company, and the ways to switch them. */
export function useModulePrefs() {
  const { user } = useAuth()
  const { companyId } = useCompanyContext()
  const userId = user?.id
  const { data, isLoading } = useQuery(modulePrefsOf(userId, companyId))
  const company = useActiveCompany()

  return useMemo(() => {
    // Whoever has chosen nothing yet begins with what was said of the company when it was set up.
    const switches =
      data === null && company
        ? {
            enabled: readObject(company.modules) as ModuleSwitches['enabled'],
            developerMode: false,
          }
        : readSwitches(data)

    const change = (
      action: string,
      enabled: Switches = {},
      more: { module?: string; developerMode?: boolean } = {},
    ) =>
      write({
        run: () =>
          callDatabase('ledgra_switch_modules', {
            p_company_id: companyId as string,
            p_action: action,
            p_enabled: enabled,
            p_module: more.module,
            p_developer_mode: more.developerMode,
          }),
        changes: ['ledgra_module_prefs', 'ledgra_audit_log'],
        expect: {
          key: modulePrefsOf(userId, companyId).queryKey,
          update: (cached) => {
            const before = (cached ?? {}) as Partial<ModulePrefs>
            const kept = action === 'reset_to_defaults' ? {} : readObject(before.enabled)
            return {
              ...before,
              enabled: { ...kept, ...enabled },
              developer_mode: more.developerMode ?? before.developer_mode ?? false,
            }
          },
        },
      })

    const all = (ids: readonly string[]) => Object.fromEntries(ids.map((id) => [id, true]))

    return {
      isLoading,
      developerMode: switches.developerMode,
      /** A section that is no module always shows. */
      isVisible: (id: string) => {
        const module = financeModules.find((candidate) => candidate.id === id)
        return !module || isModuleVisible(module, switches)
      },
      /** Whether the user has said something of it. */
      isOverridden: (id: string) => typeof switches.enabled[id] === 'boolean',
      setEnabled: (id: string, on: boolean) =>
        on
          ? change('module_enabled', switchesFor(id, financeModules, switches), { module: id })
          : change('module_disabled', { [id]: false }, { module: id }),
      clearOverride: (id: string) =>
        change('module_override_cleared', { [id]: null }, { module: id }),
      setDeveloperMode: (on: boolean) =>
        change(on ? 'developer_mode_on' : 'developer_mode_off', {}, { developerMode: on }),
      enableReady: () =>
        change(
          'bulk_enable_ready',
          all(financeModules.filter(({ maturity }) => maturity === 'complete').map(({ id }) => id)),
        ),
      enableAll: () =>
        change('bulk_enable_all', all(financeModules.map(({ id }) => id)), { developerMode: true }),
      resetAll: () => change('reset_to_defaults'),
      importPreset: (enabled: Record<string, boolean>) => change('import_prefs', enabled),
      /** The switches as they can be handed to someone else. */
      preset: switches.enabled,
    }
  }, [data, isLoading, userId, companyId, company])
}

import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { dimensionLabel } from '#lib/ledger/dimensions.ts'
import { type Dimension, useDimensionList } from '../../dimensions/dimensions.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { contacts } from '../../trade/choices.ts'

export interface LineChoice {
  id: string
  label: string
  /** False for one that stays on old lines and isn't offered for new ones. */
  isOffered: boolean
}

const projectsOf = (companyId: string | null) =>
  tableQuery<LineChoice[]>({
    key: ['fiscora-line-projects', companyId],
    tables: ['ledgra_projects'],
    enabled: companyId !== null,
    read: async (signal) => {
      const rows = await readAll((from, to) =>
        supabase
          .from('ledgra_projects')
          .select('id, name, status')
          .eq('company_id', companyId!)
          .order('name')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      )
      return rows.map(({ id, name, status }) => ({
        id,
        label: name,
        isOffered: !status || status === 'active',
      }))
    },
  })

const choicesIn = (values: readonly Dimension[]): LineChoice[] =>
  values.map((value) => ({
    id: value.id,
    label: dimensionLabel(value),
    isOffered: value.is_active,
  }))

/** What a journal line can be tied to, beside its account. */
export function useLineChoices() {
  const { companyId } = useCompanyContext()
  const projects = useQuery(projectsOf(companyId)).data ?? []
  return {
    contact_id: contacts
      .useList(companyId)
      .rows.map(({ id, name, is_active }) => ({ id, label: name, isOffered: is_active })),
    project_id: projects,
    class_id: choicesIn(useDimensionList('ledgra_classes').data),
    cost_center_id: choicesIn(useDimensionList('ledgra_cost_centers').data),
    location_id: choicesIn(useDimensionList('ledgra_locations').data),
  }
}

export type LineChoices = ReturnType<typeof useLineChoices>

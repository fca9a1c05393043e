import { dimensionLabel } from '#lib/ledger/dimensions.ts'
import { type Dimension, useDimensionList } from '../../dimensions/dimensions.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useProjects } from '../../projects/projects.ts'
import { contacts } from '../../trade/choices.ts'

export interface LineChoice {
  id: string
  label: string
  /** False for one that stays on old lines and isn't offered for new ones. */
  isOffered: boolean
}

const choicesIn = (values: readonly Dimension[]): LineChoice[] =>
  values.map((value) => ({
    id: value.id,
    label: dimensionLabel(value),
    isOffered: value.is_active,
  }))

/** What a journal line can be tied to, beside its account. */
export function useLineChoices() {
  const { companyId } = useCompanyContext()
  const { projects } = useProjects()
  return {
    contact_id: contacts
      .useList(companyId)
      .rows.map(({ id, name, is_active }) => ({ id, label: name, isOffered: is_active })),
    project_id: projects
      .map(({ id, name, status }) => ({
        id,
        label: name,
        isOffered: !status || status === 'active',
      }))
      .sort((a, b) => a.label.localeCompare(b.label)),
    class_id: choicesIn(useDimensionList('ledgra_classes').data),
    cost_center_id: choicesIn(useDimensionList('ledgra_cost_centers').data),
    location_id: choicesIn(useDimensionList('ledgra_locations').data),
  }
}

export type LineChoices = ReturnType<typeof useLineChoices>

import type { Row } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import type { RegisterRecords } from '#core/registers/register.ts'
import { normalizeCode, validateDimensionInput } from '#lib/ledger/dimensions.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { tellWhenUsed } from '../kit/tellWhenUsed.ts'

/** Classes, cost centres and locations are alike. */
export type Dimension = Row<'ledgra_classes'>
export type DimensionTable = 'ledgra_cost_centers' | 'ledgra_classes' | 'ledgra_locations'

type DimensionDraft = Pick<Dimension, 'code' | 'name'> & Partial<Dimension>

function defineDimension(table: DimensionTable) {
  const records = defineRecords({
    // The tables have the same columns, so one type stands for the three.
    table: table as 'ledgra_classes',
    key: `fiscora-dim-${table}`,
    scope: 'company_id',
    order: [['code', 'asc']],
    messages: { added: 'Saved', updated: 'Saved', removed: 'Deleted' },
    alsoChanges: ['ledgra_audit_log'],
  })
  const upsert = async (companyId: string | null, draft: DimensionDraft): Promise<void> => {
    if (!companyId) throw new Error('No company')
    const existing = queryClient.getQueryData(records.list(companyId).queryKey) ?? []
    const [issue] = validateDimensionInput(draft, existing)
    if (issue) throw new Error(issue.message)
    const { id, is_active = true } = draft
    const values = { code: normalizeCode(draft.code), name: draft.name.trim(), is_active }
    await (id
      ? records.update({ id, ...values })
      : records.add({ company_id: companyId, ...values }))
  }
  return { ...records, upsert, remove: tellWhenUsed(records.remove) }
}

const dimensions = {
  ledgra_cost_centers: defineDimension('ledgra_cost_centers'),
  ledgra_classes: defineDimension('ledgra_classes'),
  ledgra_locations: defineDimension('ledgra_locations'),
}

/** The values of one dimension in the company that is open, by code. */
export function useDimensionList(table: DimensionTable) {
  const { companyId } = useCompanyContext()
  const { useList, upsert, remove } = dimensions[table]
  const { rows: data, isLoading } = useList(companyId)
  return {
    data,
    isLoading,
    upsert: (draft: DimensionDraft) => upsert(companyId, draft),
    remove,
  }
}

/** The same for a register's screen, which changes single columns. */
export function registerRecords(table: DimensionTable): RegisterRecords<Dimension> {
  const { scope, useList, upsert, remove } = dimensions[table]
  const stored = (id: string) =>
    queryClient
      .getQueriesData<Dimension[]>({ queryKey: [`fiscora-dim-${table}`] })
      .flatMap(([, rows]) => rows ?? [])
      .find((row) => row.id === id)
  return {
    scope,
    useList,
    remove,
    add: (draft: Dimension) => upsert(draft.company_id, draft),
    update: async (change: Partial<Dimension> & { id: string }) => {
      const before = stored(change.id)
      if (!before) throw new Error('This value no longer exists.')
      await upsert(before.company_id, { ...before, ...change })
    },
  }
}

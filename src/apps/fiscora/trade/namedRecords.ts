/*
 * Wraps a set of records so that its list hook reads whole rows for those with a suitable
 * capability and only names for the rest. Both come back in the same shape.
 */
import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords, type RecordList } from '#core/data/records.ts'
import { useFinanceRole } from '../access/financeRole.ts'

/**
 * One shared array, so that rows keep their identity between renders while nothing is loaded.
 */
const none: never[] = []

/**
 * Records that everyone in a company chooses among, and that only some roles read whole. The others get their
 * names, as the database function `ledgra_names` gives them.
 */
export function namedRecords<T extends 'ledgra_contacts' | 'ledgra_bank_accounts'>(
  options: Parameters<typeof defineRecords<T>>[0],
  readers: readonly string[],
) {
  const records = defineRecords<T>(options)
  const names = (companyId: string | null | undefined) =>
    tableQuery<Row<T>[]>({
      key: [options.key, companyId ?? null, 'names'],
      tables: [options.table],
      enabled: Boolean(companyId),
      // The cast is for the callers' sake: these rows hold only what the function returns, not
      // every column.
      read: async () =>
        (await callDatabase('ledgra_names', {
          p_company_id: companyId!,
          p_kind: options.table.replace('ledgra_', ''),
        })) as unknown as Row<T>[],
    })
  return {
    ...records,
    useList: (companyId: string | null | undefined): RecordList<Row<T>> => {
      const { capabilities } = useFinanceRole()
      const readsAll = readers.some((capability) => capabilities?.has(capability))
      // Hooks must run on every render, so both are called and the unneeded one gets null. Until
      // the capabilities are known, neither has a company to read.
      const whole = records.useList(readsAll ? companyId : null)
      const query = useQuery(names(capabilities && !readsAll ? companyId : null))
      return readsAll ? whole : { rows: query.data ?? none, isLoading: query.isLoading, query }
    },
  }
}

import { useMemo } from 'react'
import type { Fields, KeptRow } from '#core/live/keptChange.ts'
import type { KeptListKind } from '#core/live/listKind.ts'
import { scopeOf } from '#core/live/openLists.ts'
import { changeKeptList, useKeptList } from '#core/live/useKeptList.ts'
import { userOnDevice } from '#core/session/userOnDevice.ts'
import type { Entry, RegisterRecords } from './register.ts'

/** Without those that are only hidden. */
function useShownRows<Row extends KeptRow>(
  kind: KeptListKind<Row>,
  scopeId: string | null | undefined,
) {
  const { rows: all, query } = useKeptList(kind, scopeId ?? '')
  const rows = useMemo(() => {
    const { hiddenBy, fieldOf } = kind
    return (hiddenBy ? all.filter((row) => !fieldOf(row, hiddenBy)) : all) as Row[]
  }, [all, kind])
  const { data, error, refetch } = query
  return { rows, isLoading: !data && !error, query: { data: data && rows, error, refetch } }
}

/**
 * A kept list of a table of its own, as a register takes it: entries open and are written without a connection, merge
 * field by field, and come back with Ctrl+Z. `newRow` completes what the form gave, so that it shows before it is stored.
 */
export function keptRecords<Row extends KeptRow>(
  kind: KeptListKind<Row>,
  newRow: (workspaceId: string, values: Fields) => Row,
): RegisterRecords<Row> {
  const { hiddenBy } = kind
  const person = () => userOnDevice()?.id ?? ''
  const write = async (id: string, fields: Fields, seen?: Fields) => {
    changeKeptList(
      kind,
      person(),
      scopeOf(kind, person(), id) ?? '',
      { changed: new Map([[id, fields]]) },
      { seen: seen && new Map([[id, seen]]) },
    )
  }
  return {
    scope: 'workspace_id',
    useList: (scopeId) => useShownRows(kind, scopeId),
    async add({ workspace_id, ...values }: Fields & { workspace_id: string }) {
      const row = newRow(workspace_id, values)
      changeKeptList(kind, person(), workspace_id, { added: [row] })
      return row
    },
    update: ({ id, ...fields }: Entry & Fields) => write(id, fields),
    merge: ({ id, ...fields }: Entry & Fields, seen: Fields) => write(id, fields, seen),
    async remove(id) {
      if (hiddenBy) return write(id, { [hiddenBy]: new Date().toISOString() })
      const scope = scopeOf(kind, person(), id) ?? ''
      changeKeptList(kind, person(), scope, { removed: [id] })
    },
  }
}

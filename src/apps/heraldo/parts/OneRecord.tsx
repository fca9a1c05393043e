import { useQuery } from '@tanstack/react-query'
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { type Row, supabase, type TableName } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'

const recordOf = <T extends TableName>(table: T, id: string) =>
  tableQuery<Row<T> | null>({
    key: [table, 'one', id],
    tables: [table],
    read: async () => {
      // An address that was cut off.
      if (!id) return null
      const rows = supabase
        .from(table as 'heraldo_forms')
        .select()
        .eq('id', id)
      return dataOf(await rows.maybeSingle()) as Row<T> | null
    },
  })

interface OneRecordProps<T extends TableName> {
  table: T
  icon: LucideIcon
  /** In the singular: "form". */
  noun: string
  /** The place where all of them are listed. */
  list: string
  children: (record: Row<T>) => ReactNode
}

/** The record whose id stands in the address, or a way back where it is gone. */
export function OneRecord<T extends TableName>(props: OneRecordProps<T>) {
  const { table, icon, noun, list, children } = props
  const { detail, open } = useFrame()
  const query = useQuery(recordOf(table, detail))
  return (
    <QueryView
      query={query}
      isEmpty={(record) => record === null}
      failure={`This ${noun} could not be loaded.`}
      empty={
        <EmptyState
          icon={icon}
          title={`This ${noun} no longer exists`}
          actionLabel={`All ${noun}s`}
          onAction={() => open(list)}
        />
      }
    >
      {(record) => record && children(record)}
    </QueryView>
  )
}

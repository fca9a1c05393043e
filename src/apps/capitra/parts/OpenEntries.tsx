import type { ReactNode } from 'react'
import type { Entry, Register } from '#core/registers/register.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { type OpenGroup, OpenRows } from './OpenRows.tsx'
import { useEntryEditor } from './useEntryEditor.tsx'

interface OpenEntriesProps<Row extends Entry> {
  register: Register<Row>
  /** Before a row, such as a button that moves it on. */
  lead?: (row: Row) => ReactNode
  /** What a row says while it is closed. */
  head: (row: Row) => ReactNode
  /** Behind a row: what can be pressed without opening it. */
  trail?: (row: Row) => ReactNode
  /** What it says once it is open; a row without it doesn't open. */
  body?: (row: Row) => ReactNode
  /** Under headings, in their order. */
  groups?: (rows: readonly Row[]) => OpenGroup<Row>[]
  /** Only these, in this order. */
  arrange?: (rows: readonly Row[]) => readonly Row[]
  /** Several may be open at once. */
  keepsOpen?: boolean
  /** Above everything, where several lists share a screen. */
  title?: string
  description?: string
  /** Left of the button that adds. */
  tools?: ReactNode
  /** Above the rows, from all entries. */
  summary?: (rows: readonly Row[]) => ReactNode
  /** A second way to fill an empty list. */
  offer?: { label: string; onClick: () => unknown }
}

/** A small list whose entries open where they stand, with all that can be done with them. */
export function OpenEntries<Row extends Entry>({
  register,
  lead,
  head,
  trail,
  body,
  groups,
  arrange = (rows) => rows,
  keepsOpen,
  title,
  description,
  tools,
  summary,
  offer,
}: OpenEntriesProps<Row>) {
  const { rows: all, query, add, edit, menuOf, emptyState, dialog } = useEntryEditor(register)
  const button = add.available && all.length > 0 && (
    <CommandButton command={add} variant={title ? 'outline' : 'default'} />
  )
  const list = (
    <>
      <QueryView query={query} empty={emptyState(offer)}>
        {(rows) => (
          <>
            {summary?.(rows)}
            <div className="flex flex-wrap items-center gap-2 empty:hidden">
              {tools}
              {!title && button && <span className="ml-auto">{button}</span>}
            </div>
            <OpenRows
              groups={groups?.(arrange(rows)) ?? [{ key: '', rows: arrange(rows) }]}
              lead={lead}
              head={head}
              trail={trail}
              body={body}
              menu={menuOf}
              onPress={edit}
              keepsOpen={keepsOpen}
            />
          </>
        )}
      </QueryView>
      {dialog}
    </>
  )
  if (!title) return list
  return (
    <Section title={title} description={description} actions={button}>
      {list}
    </Section>
  )
}

import { type ReactNode, useState } from 'react'
import { Collapsible } from '#core/ui/Collapsible.tsx'

export interface OpenGroup<Row> {
  key: string
  /** Above its rows. */
  heading?: ReactNode
  rows: readonly Row[]
}

interface OpenRowsProps<Row> {
  groups: readonly OpenGroup<Row>[]
  head: (row: Row) => ReactNode
  body?: (row: Row) => ReactNode
  menu?: (row: Row) => ReactNode
  keepsOpen?: boolean
}

/** Rows that open where they stand; of all of them one at a time, unless they keep open. */
export function OpenRows<Row extends { id: string }>({
  groups,
  head,
  body,
  menu,
  keepsOpen,
}: OpenRowsProps<Row>) {
  const [open, setOpen] = useState<readonly string[]>([])
  const toggle = (id: string, isOpen: boolean) =>
    setOpen((before) => {
      const others = before.filter((one) => one !== id)
      return isOpen ? [...(keepsOpen ? others : []), id] : others
    })
  return groups
    .filter(({ rows }) => rows.length > 0)
    .map(({ key, heading, rows }) => (
      <section key={key} className="flex flex-col gap-2">
        {heading}
        <ul className="divide-y rounded-lg border bg-card">
          {rows.map((row) => {
            const content = body?.(row)
            const line = <span className="min-w-0 flex-1">{head(row)}</span>
            return (
              <li key={row.id} className="px-3 py-1.5">
                {content ? (
                  <Collapsible
                    title={line}
                    actions={menu?.(row)}
                    open={open.includes(row.id)}
                    onOpenChange={(isOpen) => toggle(row.id, isOpen)}
                  >
                    {content}
                  </Collapsible>
                ) : (
                  <div className="flex min-h-8 items-center gap-1 pl-5.5">
                    {line}
                    {menu?.(row)}
                  </div>
                )}
              </li>
            )
          })}
        </ul>
      </section>
    ))
}

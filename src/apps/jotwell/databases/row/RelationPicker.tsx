import { X } from 'lucide-react'
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Input } from '#core/ui/Input.tsx'
import { type LinkedTables, optionOf, rowTitle } from '#lib/databases/model.ts'
import { readList, readText } from '#lib/read.ts'
import { matchesSearch } from '#lib/text.ts'
import { TagChip } from '../../pages/tags/TagChip.tsx'
import { nextLinks } from '../cells/nextLinks.ts'
import type { PropertyRecord } from '../tableRecords.ts'

interface RelationPickerProps {
  property: PropertyRecord
  value: unknown
  linked: LinkedTables
  onChange: (value: unknown) => void
}

/** More are found by typing. */
const most = 10

/** The linked rows, and below them those that can be linked. */
export function RelationPicker({ property, value, linked, onChange }: RelationPickerProps) {
  const [search, setSearch] = useState('')
  const relatedId = readText(optionOf(property, 'relatedDatabaseId'), '')
  if (!relatedId) return <p className="text-muted-foreground">No database linked</p>
  const table = linked.get(relatedId)
  const ids = readList(value).map(String)
  const press = (id: string) => onChange((now: unknown) => nextLinks(property, readList(now), id))
  const found = (table?.rows ?? [])
    .map(({ id }) => ({ id, title: rowTitle(table!, id) }))
    .filter(({ title }) => matchesSearch(search, [title]))
    .slice(0, most)
  return (
    <div className="flex flex-col gap-2 rounded-md border p-2">
      <div className="flex flex-wrap gap-1">
        {ids.length === 0 && <span className="text-muted-foreground">No links</span>}
        {ids.map((id) => {
          const title = table ? rowTitle(table, id) : '…'
          return (
            <TagChip key={id} color="gray">
              <span className="truncate">{title}</span>
              <button
                type="button"
                aria-label={`Remove ${title}`}
                onClick={() => press(id)}
                className="rounded-sm hover:bg-border"
              >
                <X aria-hidden className="size-3" />
              </button>
            </TagChip>
          )
        })}
      </div>
      <Input
        aria-label={`Search ${property.name}`}
        placeholder={`Search ${table?.name || 'rows'}...`}
        value={search}
        onValueChange={setSearch}
      />
      {table ? (
        <ul>
          {found.map(({ id, title }) => (
            <li key={id}>
              <button
                type="button"
                aria-pressed={ids.includes(id)}
                onClick={() => press(id)}
                className={cn(
                  'flex h-7.5 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-accent',
                  ids.includes(id) && 'bg-primary-tint',
                )}
              >
                <span className="min-w-0 flex-1 truncate">{title}</span>
                {ids.includes(id) && <span aria-hidden>✓</span>}
              </button>
            </li>
          ))}
          {found.length === 0 && <li className="px-2 text-muted-foreground">No rows found</li>}
        </ul>
      ) : (
        <p className="px-2 text-muted-foreground">Loading...</p>
      )}
    </div>
  )
}

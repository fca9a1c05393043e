import { Check, ChevronsUpDown, Plus } from 'lucide-react'
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { controlClass } from '#core/ui/controlClass.ts'
import { Field } from '#core/ui/Field.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchList } from '#core/ui/SearchList.tsx'

export interface RecordOption {
  id: string
  label: string
  hint?: string
}

interface RecordPickerProps {
  label: string
  /** An option's id, or nothing. */
  value: string | undefined
  onChange: (id: string | undefined) => void
  options: readonly RecordOption[]
  /** Makes a new record from what was typed. */
  onCreate?: (name: string) => void
  createLabel?: string
}

/** Chooses the record that an agreement is about, or makes it on the way. */
export function RecordPicker({
  label,
  value,
  onChange,
  options,
  onCreate,
  createLabel = 'Create new…',
}: RecordPickerProps) {
  const [open, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  const typed = search.trim()
  const wanted = typed.toLowerCase()
  const chosen = options.find(({ id }) => id === value)
  const matches = options.filter((option) =>
    [option.label, option.hint].some((text) => text?.toLowerCase().includes(wanted)),
  )
  const isNew = !options.some((option) => option.label.toLowerCase() === wanted)

  const toggle = (next: boolean) => {
    setOpen(next)
    if (!next) setSearch('')
  }
  const choose = (act: () => void) => () => {
    toggle(false)
    act()
  }
  return (
    <Field label={label}>
      <Popover
        open={open}
        onOpenChange={toggle}
        className="w-72 p-0"
        trigger={
          <button
            type="button"
            aria-label={`${label}: ${chosen?.label ?? 'None'}`}
            className={cn(
              controlClass,
              'flex h-8 items-center gap-2 pr-2 pl-2.5 text-left data-popup-open:border-ring',
            )}
          >
            <span className={cn('min-w-0 flex-1 truncate', !chosen && 'text-muted-foreground')}>
              {chosen?.label ?? 'None'}
            </span>
            <ChevronsUpDown aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          </button>
        }
      >
        <SearchList
          search={search}
          onSearch={setSearch}
          placeholder={onCreate ? 'Search or type a new name…' : 'Search…'}
          empty="No matches."
          groups={[
            {
              items: [
                ...('none'.includes(wanted)
                  ? [{ key: 'none', onChoose: choose(() => onChange(undefined)), children: 'None' }]
                  : []),
                ...matches.map(({ id, label: name, hint }) => ({
                  key: id,
                  onChoose: choose(() => onChange(id)),
                  children: (
                    <>
                      <span className="min-w-0 flex-1 truncate">{name}</span>
                      {hint && <span className="text-muted-foreground text-xs">{hint}</span>}
                      {id === value && <Check aria-label="Chosen" className="text-primary" />}
                    </>
                  ),
                })),
                ...(onCreate && isNew
                  ? [
                      {
                        key: 'create',
                        onChoose: choose(() => onCreate(typed)),
                        children: (
                          <>
                            <Plus aria-hidden />
                            {typed ? `Create “${typed}”` : createLabel}
                          </>
                        ),
                      },
                    ]
                  : []),
              ],
            },
          ]}
        />
      </Popover>
    </Field>
  )
}

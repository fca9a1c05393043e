import type { Editor } from '@tiptap/core'
import { Braces } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchList } from '#core/ui/SearchList.tsx'
import type { VariableRegistry } from '#lib/templates/variable.ts'
import { insertedFormat } from './variableNode.ts'

interface InsertFieldMenuProps {
  editor: Editor
  registry: VariableRegistry
}

/** Finds a field by its name or key and puts it into the text. */
export function InsertFieldMenu({ editor, registry }: InsertFieldMenuProps) {
  const [open, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  const wanted = search.trim().toLowerCase()
  const found = Object.values(registry).filter(
    (variable) =>
      variable !== undefined &&
      (variable.label.toLowerCase().includes(wanted) ||
        variable.key.toLowerCase().includes(wanted)),
  )
  const groups = Map.groupBy(found, (variable) => variable?.category || 'Other')

  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      align="end"
      className="w-80 p-0"
      trigger={
        <Button variant="outline" size="sm" className="ml-auto">
          <Braces aria-hidden />
          Insert Field
        </Button>
      }
    >
      <SearchList
        search={search}
        onSearch={setSearch}
        placeholder="Search fields…"
        empty={`No fields match "${search}"`}
        groups={[...groups].map(([label, variables]) => ({
          label,
          items: variables.flatMap((variable) => {
            if (!variable) return []
            const { key, label: name, variable_type } = variable
            const insert = () => {
              setOpen(false)
              setSearch('')
              const attributes = { key, label: name, format: insertedFormat(variable) }
              editor.chain().focus().insertPatternlyVariable(attributes).run()
            }
            return [
              {
                key,
                onChoose: insert,
                children: (
                  <>
                    <code className="rounded-sm bg-primary-tint px-1 text-primary text-xs">
                      {'{{\u2009}}'}
                    </code>
                    <span className="min-w-0">
                      <span className="block truncate">{name}</span>
                      <span className="block truncate text-muted-foreground text-xs">
                        {key} · {variable_type}
                      </span>
                    </span>
                  </>
                ),
              },
            ]
          }),
        }))}
      />
    </Popover>
  )
}

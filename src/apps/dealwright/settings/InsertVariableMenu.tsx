/*
 * Offers the merge fields for e-mails in a popover, under the headings of their groups, and hands
 * the key of the picked one to the caller. Where the key goes in the text is up to the caller.
 */
import { ChevronDown, ChevronUp } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { emailMergeFields } from '#lib/deals/mergeFields.ts'

/**
 * Built once at loading, as the fields are constant. Groups come in the order in which they first
 * appear, and so do the fields within each.
 */
const groups = [...Map.groupBy(emailMergeFields, ({ group }) => group)]

/** What a letter can say of its deal. */
export function InsertVariableMenu({ onInsert }: { onInsert: (key: string) => void }) {
  // Controlled here and not left to the popover, so that picking a field can close it.
  const [isOpen, setOpen] = useState(false)
  const Chevron = isOpen ? ChevronUp : ChevronDown
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      align="end"
      className="max-h-64 w-72 overflow-y-auto p-2"
      trigger={
        <Button variant="ghost" size="sm">
          Insert Variable
          <Chevron aria-hidden />
        </Button>
      }
    >
      {groups.map(([group, fields]) => (
        <div key={group} className="not-first:mt-2">
          <p className="px-2 text-2xs text-muted-foreground uppercase tracking-wide">{group}</p>
          {fields.map(({ key, label }) => (
            <button
              key={key}
              type="button"
              onClick={() => {
                // Passes the key on as it stands in the list, the same text that is shown beside
                // the label.
                onInsert(key)
                setOpen(false)
              }}
              className="flex w-full items-center justify-between gap-2 rounded-sm px-2 py-1 text-left hover:bg-accent"
            >
              {label}
              <code className="text-muted-foreground text-xs">{key}</code>
            </button>
          ))}
        </div>
      ))}
    </Popover>
  )
}

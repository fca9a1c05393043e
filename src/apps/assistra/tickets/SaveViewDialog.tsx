/*
 * Asks for a name, a colour and whether to share, and passes them to onSave with the filters and
 * the sort order the list has now. Only those three are held here; filters and sort come from the
 * parent, so what is stored is what the parent shows at the moment of saving. A small summary
 * tells beforehand what will be kept.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted } from '#core/ui/notation.ts'
import { Switch } from '#core/ui/Switch.tsx'
import { countFilters, type TicketFilters } from '#lib/support/ticketList.ts'
import { ColorChoice } from '../parts/ColorChoice.tsx'
import type { NewView } from '../records/order.ts'

interface SaveViewDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  currentFilters: TicketFilters
  currentSortBy: string
  /**
   * Waited for during the submit, so a rejection reaches the form instead of being lost.
   */
  onSave: (view: NewView) => Promise<unknown>
}

/** Keeps the list as it is now under a name. */
export function SaveViewDialog({
  open,
  onOpenChange,
  currentFilters,
  currentSortBy,
  onSave,
}: SaveViewDialogProps) {
  const [name, setName] = useState('')
  const [color, setColor] = useState('violet')
  const [isShared, setShared] = useState(false)
  // Has to stay below the useState calls: React needs the same hooks in the same order at each
  // render, whether the dialog is open or not.
  if (!open) return null
  // Read only for the summary. A filter that is empty or "all" gets no line: status "open",
  // priority "all" and no search show just the status and the sort.
  const { status, priority, searchQuery } = currentFilters
  return (
    <FormDialog
      title="Save Current View"
      submitLabel="Save View"
      size="sm"
      canSubmit={name.trim() !== ''}
      onClose={() => onOpenChange(false)}
      onSubmit={async () => {
        // The filters go in whole, including those the summary doesn't spell out. The name is
        // trimmed here, and canSubmit has already kept out one made only of spaces.
        await onSave({
          name: name.trim(),
          color,
          is_shared: isShared,
          filters: currentFilters,
          sort_by: currentSortBy,
        })
      }}
    >
      <Field label="View Name">
        <Input
          value={name}
          onValueChange={setName}
          placeholder="e.g. Urgent Unresolved, My Tickets..."
        />
      </Field>
      <Field label="Color">
        <ColorChoice value={color} onChange={setColor} />
      </Field>
      <Switch
        label="Share with team"
        description="Others in your workspace can see this view"
        checked={isShared}
        onCheckedChange={setShared}
      />
      <div className="rounded-md bg-muted px-3 py-2 text-muted-foreground text-xs">
        <p>Saving {counted(countFilters(currentFilters), 'filter')} + sort</p>
        {status && status !== 'all' && <p>Status: {status}</p>}
        {priority && priority !== 'all' && <p>Priority: {priority}</p>}
        {searchQuery && <p>Search: "{searchQuery}"</p>}
        <p>Sort: {currentSortBy}</p>
      </div>
    </FormDialog>
  )
}

/*
 * Lists the known template variables and inserts the picked one into the editor as a node of type
 * `variable`.
 */
import type { Editor } from '@tiptap/core'
import { Braces } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { templateVariables } from '#lib/contracts/templateVariables.ts'

/** Puts a name into the text that the contract fills in. */
export function VariableInsertPopover({ editor }: { editor: Editor }) {
  const [isOpen, setOpen] = useState(false)
  const insert = (variableName: string) => {
    // The popover is controlled, so a pick has to close it here; choosing an entry doesn't do so
    // by itself.
    setOpen(false)
    // The node carries the key as an attribute. The double braces in the list only show the key
    // and are not inserted as text. `focus` comes first in the chain, because the click took the
    // focus out of the editor; the node then goes in at the selection.
    editor.chain().focus().insertContent({ type: 'variable', attrs: { variableName } }).run()
  }
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      className="max-h-96 w-72 overflow-y-auto p-1"
      trigger={
        <Button variant="outline" size="sm">
          <Braces aria-hidden /> <span className="max-sm:sr-only">Variable</span>
        </Button>
      }
    >
      {templateVariables.map(({ key, label }) => (
        <button
          key={key}
          type="button"
          onClick={() => insert(key)}
          className="flex w-full items-baseline justify-between gap-3 rounded-md px-2 py-1.5 text-left hover:bg-accent"
        >
          <span className="font-medium">{label}</span>
          <code className="truncate text-muted-foreground text-xs">{`{{${key}}}`}</code>
        </button>
      ))}
    </Popover>
  )
}

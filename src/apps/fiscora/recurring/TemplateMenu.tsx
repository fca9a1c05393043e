import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import type { FormLine } from '#lib/ledger/journal.ts'
import { useJournalTemplates } from './journalTemplates.ts'
import { toFormLines, toStoredLines } from './storedLines.ts'
import { TemplateDialog } from './TemplateDialog.tsx'

interface TemplateContent {
  description: string
  lines: FormLine[]
}

interface TemplateMenuProps {
  /** The entry that is being written, which can be kept as a template. */
  draft: TemplateContent
  onPick: (content: TemplateContent) => void
}

/** Puts kept lines into an entry, or keeps the entry's own. */
export function TemplateMenu({ draft, onPick }: TemplateMenuProps) {
  const { templates } = useJournalTemplates()
  const [isKeeping, setIsKeeping] = useState(false)
  return (
    <>
      <DropdownMenu
        align="end"
        trigger={
          <Button variant="ghost" size="sm">
            Templates <ChevronDown aria-hidden />
          </Button>
        }
      >
        {templates.map((template) => (
          <MenuItem
            key={template.id}
            onClick={() =>
              onPick({
                description: template.description || template.name,
                lines: toFormLines(template.lines),
              })
            }
          >
            {template.name}
          </MenuItem>
        ))}
        {templates.length > 0 && <MenuSeparator />}
        <MenuItem disabled={draft.lines.length === 0} onClick={() => setIsKeeping(true)}>
          Save as a template…
        </MenuItem>
      </DropdownMenu>
      {isKeeping && (
        <TemplateDialog
          template={{ name: draft.description, lines: toStoredLines(draft.lines) }}
          onClose={() => setIsKeeping(false)}
        />
      )}
    </>
  )
}

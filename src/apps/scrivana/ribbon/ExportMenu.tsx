import { Download, FileCode, FileText, FileType, Printer } from 'lucide-react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { loadPictures } from '#core/papers/loadPictures.ts'
import { savePaper } from '#core/papers/savePaper.ts'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { fillIn } from '#lib/richText/fillIn.ts'
import { fileNamePart } from '#lib/text.ts'
import { useOpenDocument } from '../frame/openDocument.ts'
import { missingVariables } from '../panels/conditions/usedVariables.ts'
import { variableLabel } from '../panels/conditions/VariableField.tsx'
import { titleOf } from '../records/documents.ts'
import { documentToMarkdown } from '../text/documentToMarkdown.ts'

/** Hands the document on as a file that looks like its page. */
export function ExportMenu() {
  const { document, content, values, paper } = useOpenDocument()
  const [busy, run] = useBusy()
  const save = (write: () => Promise<unknown>) =>
    run(async () => {
      try {
        await write()
        const missing = missingVariables(fillIn(content(), values)).map(variableLabel)
        if (missing.length > 0) {
          const more = missing.length > 6 ? ` and ${missing.length - 6} more` : ''
          toast.warning('Some variables are not filled in yet', {
            description: `The file shows their names: ${missing.slice(0, 6).join(', ')}${more}.`,
          })
        }
      } catch (error) {
        console.error('Failed to export document:', error)
        toast.error('Failed to export document', {
          description: error instanceof Error ? error.message : undefined,
        })
      }
    })
  const saveMarkdown = async () => {
    const filled = fillIn(content(), values)
    const text = documentToMarkdown(filled, await loadPictures(filled, null))
    const name = fileNamePart(titleOf(document)) || 'document'
    saveTextFile(`${name}.md`, text, 'text/markdown;charset=utf-8')
    toast.success('Markdown exported')
  }
  return (
    <DropdownMenu
      trigger={
        <Button variant="outline" size="sm" busy={busy}>
          <Download aria-hidden /> Export
        </Button>
      }
    >
      <MenuItem
        icon={FileText}
        onClick={() => void save(async () => savePaper(await paper(), 'pdf'))}
      >
        PDF
      </MenuItem>
      <MenuItem
        icon={FileType}
        onClick={() => void save(async () => savePaper(await paper(), 'docx'))}
      >
        Word (.docx)
      </MenuItem>
      <MenuItem icon={FileCode} onClick={() => void save(saveMarkdown)}>
        Markdown
      </MenuItem>
      <MenuSeparator />
      <MenuItem icon={Printer} shortcut="⌘P" onClick={() => window.print()}>
        Print…
      </MenuItem>
    </DropdownMenu>
  )
}

import { useState } from 'react'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { RichDocument } from '#lib/richText/document.ts'
import { readWordFile } from '../text/readWordFile.ts'

const largest = 10 * 1024 * 1024

interface WordImportDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Gives nothing when the document could not be stored. */
  onImport: (title: string, content: RichDocument) => Promise<unknown>
}

/** Makes a new document of a Word file. */
export function WordImportDialog({ open, onOpenChange, onImport }: WordImportDialogProps) {
  const [isBusy, setBusy] = useState(false)

  const take = async ([file]: File[]) => {
    if (!file || isBusy) return
    if (!/\.docx$/i.test(file.name)) return void toast.error('Please upload a .docx file')
    if (file.size > largest) return void toast.error('File must be under 10MB')
    setBusy(true)
    try {
      const { content, warnings } = await readWordFile(file)
      if (!(await onImport(file.name.replace(/\.docx$/i, ''), content))) return
      if (warnings.length > 0) {
        toast.info(`Imported with ${warnings.length} warning(s)`, {
          description: warnings.join(' '),
          duration: 10_000,
        })
      } else toast.success('Document imported successfully')
      onOpenChange(false)
    } catch (error) {
      console.error('Import error:', error)
      toast.error('Failed to import document')
    } finally {
      setBusy(false)
    }
  }

  return (
    <Dialog
      open={open}
      size="sm"
      onOpenChange={onOpenChange}
      title="Import Document"
      description="Upload a Word (.docx) file to import it as a new document."
    >
      <DialogBody>
        {isBusy ? (
          <div
            role="status"
            className="flex flex-col items-center gap-2 rounded-lg border border-input border-dashed px-6 py-10 text-muted-foreground"
          >
            <Spinner /> Converting document...
          </div>
        ) : (
          <FileDrop
            title="Drop a .docx file here"
            hint="or click to browse (max 10MB)"
            picks=".docx,application/vnd.openxmlformats-officedocument.wordprocessingml.document"
            onFiles={take}
          />
        )}
      </DialogBody>
    </Dialog>
  )
}

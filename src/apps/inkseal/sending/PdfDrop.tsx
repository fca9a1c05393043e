import { FileText, X } from 'lucide-react'
import { useState } from 'react'
import { openPdf } from '#core/pdf/openPdf.ts'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { plural } from '#lib/text.ts'

/** A PDF that opens, with what its agreement is called until someone knows better. */
export interface CheckedPdf {
  file: File
  pageCount: number
  title: string
}

/** Opens a file once, so that a locked or broken one is refused before anybody works on it. */
async function checkPdf(file: File): Promise<CheckedPdf> {
  const task = await openPdf(new Uint8Array(await file.arrayBuffer()))
  try {
    const pdf = await task.promise
    const { numPages: pageCount } = pdf
    return {
      file,
      pageCount,
      title: file.name
        .replace(/\.pdf$/i, '')
        .replace(/[_-]+/g, ' ')
        .trim(),
    }
  } catch (error) {
    const isLocked = error instanceof Error && error.name === 'PasswordException'
    throw new Error(
      isLocked
        ? `${file.name} is locked with a password. Save it without one first.`
        : `${file.name} can’t be opened. Is it a complete PDF?`,
    )
  } finally {
    void task.destroy()
  }
}

interface PdfDropProps {
  files: readonly CheckedPdf[]
  onChange: (files: readonly CheckedPdf[]) => void
  multiple?: boolean
  title?: string
}

/** Takes the PDFs to be signed. */
export function PdfDrop({ files, onChange, multiple = false, title }: PdfDropProps) {
  const [isChecking, setChecking] = useState(false)
  const [problems, setProblems] = useState<readonly string[]>([])
  const take = async (dropped: File[]) => {
    setChecking(true)
    const results = await Promise.allSettled(dropped.map(checkPdf))
    setChecking(false)
    setProblems(
      results.flatMap((result) =>
        result.status === 'rejected' ? [(result.reason as Error).message] : [],
      ),
    )
    const checked = results.flatMap((result) =>
      result.status === 'fulfilled' ? [result.value] : [],
    )
    if (checked.length > 0) onChange(multiple ? [...files, ...checked] : checked)
  }
  return (
    <div className="flex flex-col gap-2">
      {(multiple || files.length === 0) && (
        <FileDrop
          accept=".pdf,application/pdf"
          multiple={multiple}
          disabled={isChecking}
          title={title ?? (multiple ? 'Drop the PDF here, or choose it' : undefined)}
          hint={multiple ? 'Several files become one agreement each.' : 'PDF'}
          onFiles={take}
          className={files.length > 0 ? '[&>button]:py-3' : undefined}
        />
      )}
      {isChecking && (
        <p className="flex items-center gap-2 text-muted-foreground">
          <Spinner /> Reading…
        </p>
      )}
      {problems.map((problem) => (
        <Notice key={problem} tone="destructive">
          {problem}
        </Notice>
      ))}
      {files.map((each) => (
        <div
          key={each.file.name + each.file.size + files.indexOf(each)}
          className="flex min-h-11 items-center gap-3 rounded-md border px-3"
        >
          <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          <span className="min-w-0 flex-1 truncate font-medium">{each.file.name}</span>
          <span className="text-muted-foreground text-xs">
            {plural(each.pageCount, 'page')} · {formatFileSize(each.file.size)}
          </span>
          <IconButton
            icon={X}
            size="icon-sm"
            label={`Remove ${each.file.name}`}
            onClick={() => onChange(files.filter((other) => other !== each))}
          />
        </div>
      ))}
    </div>
  )
}

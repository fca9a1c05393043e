/*
 * Tells the user that a document was generated, with its file name and, while the file itself is
 * at hand, its size and a button that saves the same bytes again without generating the document
 * anew.
 */
import { CircleCheck, Download } from 'lucide-react'
import { saveFile } from '#core/files/saveFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { useFixed } from '#core/ui/numberLocale.ts'

interface GenerationResultPanelProps {
  filename: string
  /**
   * Without it, the panel shows the file name alone, with neither size nor button. The size is
   * divided by 1024 before it is written, so 2048 bytes count as 2 KB.
   */
  blob?: Blob
  /** Of the document as it was kept. */
  savedRowId?: string
}

export function GenerationResultPanel({ filename, blob, savedRowId }: GenerationResultPanelProps) {
  const write = useFixed()
  return (
    <div className="flex flex-col items-center gap-3 py-6 text-center">
      <CircleCheck aria-hidden className="size-8 text-success" />
      <div>
        <p className="font-medium text-base">Document generated</p>
        <p className="text-muted-foreground">The download should have started automatically.</p>
      </div>
      <p className="wrap-anywhere font-mono text-xs">
        {filename}
        {blob && ` · ${write(blob.size / 1024)} KB`}
      </p>
      {blob && (
        <Button variant="outline" size="sm" onClick={() => saveFile(filename, blob)}>
          <Download aria-hidden /> Download again
        </Button>
      )}
      {savedRowId && (
        <p className="text-muted-foreground text-xs">
          Saved in your library · ref {savedRowId.slice(0, 8)}
        </p>
      )}
    </div>
  )
}

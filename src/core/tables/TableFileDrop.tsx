import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { tableFileKinds } from './openTableFile.ts'
import type { Reading } from './useTableImport.ts'

interface TableFileDropProps {
  reading?: Reading
  failure?: string
  onFile: (file: File) => void
  onCancel: () => void
  hint?: ReactNode
  title?: string
  overTitle?: string
}

/** First step of an import: a place for the file, and how far its reading is. */
export function TableFileDrop({
  reading,
  failure,
  onFile,
  onCancel,
  hint,
  title,
  overTitle,
}: TableFileDropProps) {
  if (reading) {
    const { name, done, total } = reading
    return (
      <div className="flex items-end gap-4 rounded-lg border px-5 py-8">
        <Progress
          label={`Reading ${name}`}
          value={total ? done : null}
          max={total || 1}
          valueText={total ? `${writeFigure(total)} rows` : ''}
          className="flex-1"
        />
        <Button variant="outline" size="sm" onClick={onCancel}>
          Cancel
        </Button>
      </div>
    )
  }
  return (
    <>
      {failure && (
        <Notice tone="destructive" title="This file couldn't be read">
          {failure}
        </Notice>
      )}
      <FileDrop
        // What is dropped is known by what it holds, whatever it is called.
        picks={tableFileKinds}
        title={title}
        overTitle={overTitle}
        hint={hint ?? 'CSV, XLSX or XLS'}
        onFiles={([file]) => file && onFile(file)}
      />
    </>
  )
}

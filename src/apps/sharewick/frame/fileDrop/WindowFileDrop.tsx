import { Upload } from 'lucide-react'
import { useEffect, useState } from 'react'
import { toast } from '#core/ui/toast.tsx'
import { useCurrentImportTarget } from './importTarget.ts'

const isEditable = (target: EventTarget | null) =>
  target instanceof Element &&
  target.closest('input, textarea, select, [contenteditable="true"], [role="dialog"]') !== null

const filesOf = (data: DataTransfer | null) => [...(data?.files ?? [])]

const noun = (files: File[]) => (files.length === 1 ? 'file' : 'files')

/** Hands files that are dropped anywhere in the window, or pasted, to the import flow. */
export function WindowFileDrop({ isBlocked }: { isBlocked: boolean }) {
  const open = useCurrentImportTarget()
  const [isOver, setOver] = useState(false)

  useEffect(() => {
    if (!open || isBlocked) return
    const onDragOver = (event: DragEvent) => {
      if (!event.dataTransfer?.types.includes('Files') || isEditable(event.target)) return
      event.preventDefault()
      setOver(true)
    }
    const onDragLeave = (event: DragEvent) => {
      if (!event.relatedTarget) setOver(false)
    }
    const onDrop = (event: DragEvent) => {
      setOver(false)
      const files = filesOf(event.dataTransfer)
      if (isEditable(event.target) || files.length === 0) return
      event.preventDefault()
      open(files)
      toast.success(`Importing ${files.length} ${noun(files)}…`)
    }
    const onPaste = (event: ClipboardEvent) => {
      const files = filesOf(event.clipboardData)
      if (isEditable(event.target) || files.length === 0) return
      event.preventDefault()
      open(files)
      toast.success(`Importing pasted ${noun(files)}…`)
    }
    window.addEventListener('dragover', onDragOver)
    window.addEventListener('dragleave', onDragLeave)
    window.addEventListener('drop', onDrop)
    window.addEventListener('paste', onPaste)
    return () => {
      setOver(false)
      window.removeEventListener('dragover', onDragOver)
      window.removeEventListener('dragleave', onDragLeave)
      window.removeEventListener('drop', onDrop)
      window.removeEventListener('paste', onPaste)
    }
  }, [open, isBlocked])

  if (!isOver) return null
  return (
    <div className="pointer-events-none fixed inset-2 z-50 flex animate-appear flex-col items-center justify-center gap-3 rounded-xl border-2 border-primary border-dashed bg-background/90">
      <Upload aria-hidden className="size-8 text-primary" />
      <p className="font-medium text-lg">Drop to import</p>
    </div>
  )
}

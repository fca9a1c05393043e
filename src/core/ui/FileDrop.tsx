import { Upload } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { cn } from './cn.ts'

interface FileDropProps {
  onFiles: (files: File[]) => void
  /** As a file field takes it: ".pdf,.docx,image/*". */
  accept?: string
  /** What the file picker offers, for a screen that checks the files itself. */
  picks?: string
  multiple?: boolean
  title?: ReactNode
  /** Stands there while a file is held above. */
  overTitle?: ReactNode
  /** Which files, and how large they may be. */
  hint?: ReactNode
  disabled?: boolean
  className?: string
}

/** The browser's file picker keeps to `accept`; what is dropped must be checked here. */
export function isAccepted(file: File, accept = ''): boolean {
  const kinds = accept.split(',').map((kind) => kind.trim().toLowerCase())
  return (
    !accept ||
    kinds.some((kind) =>
      kind.startsWith('.')
        ? file.name.toLowerCase().endsWith(kind)
        : kind.endsWith('/*')
          ? file.type.startsWith(kind.slice(0, -1))
          : file.type === kind,
    )
  )
}

/** A place that takes files, dropped or chosen. */
export function FileDrop({
  onFiles,
  accept,
  picks = accept,
  multiple,
  title = multiple ? 'Drop files here, or choose them' : 'Drop a file here, or choose one',
  overTitle = title,
  hint,
  disabled,
  className,
}: FileDropProps) {
  const input = useRef<HTMLInputElement>(null)
  const [over, setOver] = useState(false)
  const [refused, setRefused] = useState<string>()

  const take = (list: FileList | null) => {
    const files = [...(list ?? [])].slice(0, multiple ? undefined : 1)
    const accepted = files.filter((file) => isAccepted(file, accept))
    const other = files.find((file) => !accepted.includes(file))
    setRefused(other && `${other.name} is not a file of this kind.`)
    if (accepted.length > 0) onFiles(accepted)
  }

  return (
    <div className={className}>
      <button
        type="button"
        disabled={disabled}
        onClick={() => input.current?.click()}
        onDragOver={(event) => {
          event.preventDefault()
          setOver(true)
        }}
        onDragLeave={() => setOver(false)}
        onDrop={(event) => {
          event.preventDefault()
          setOver(false)
          take(event.dataTransfer.files)
        }}
        className={cn(
          'flex w-full flex-col items-center rounded-lg border border-input border-dashed px-6 py-8 transition-colors hover:border-muted-foreground hover:bg-muted disabled:pointer-events-none disabled:opacity-50',
          over && 'border-primary bg-primary-tint',
        )}
      >
        <Upload aria-hidden className="size-5 text-muted-foreground" />
        <span className="mt-2 font-medium">{over ? overTitle : title}</span>
        {hint && <span className="text-muted-foreground text-xs">{hint}</span>}
      </button>
      <input
        ref={input}
        type="file"
        hidden
        accept={picks}
        multiple={multiple}
        onChange={(event) => {
          take(event.target.files)
          // The same file may be chosen again.
          event.target.value = ''
        }}
      />
      {refused && (
        <p role="alert" className="mt-1.5 text-destructive text-xs">
          {refused}
        </p>
      )}
    </div>
  )
}

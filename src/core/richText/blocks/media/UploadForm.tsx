import type { LucideIcon } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Progress } from '#core/ui/Progress.tsx'
import type { MediaUpload } from './useMediaUpload.ts'

interface UploadFormProps {
  icon: LucideIcon
  /** What is missing here: "Add a video". */
  title: string
  accept?: string
  upload: MediaUpload
  /** Another way than a file, such as a link. */
  children?: ReactNode
}

/** Stands in a node that holds no file yet. A file can be chosen or dropped. */
export function UploadForm({ icon: Icon, title, accept, upload, children }: UploadFormProps) {
  const input = useRef<HTMLInputElement>(null)
  const box = useRef<HTMLDivElement>(null)
  const [isOver, setOver] = useState(false)
  const { name, progress, message, retry } = upload
  const take = useRef(upload.upload)
  take.current = upload.upload

  useEffect(() => {
    // Heard before the text, which would put the dropped file beside this node.
    const element = box.current
    const drop = (event: DragEvent) => {
      const [file] = event.dataTransfer?.files ?? []
      setOver(false)
      if (!file) return
      event.preventDefault()
      event.stopPropagation()
      void take.current(file)
    }
    element?.addEventListener('drop', drop)
    return () => element?.removeEventListener('drop', drop)
  }, [])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only takes what is dropped; the button does the same.
    <div
      ref={box}
      onDragEnter={() => setOver(true)}
      onDragLeave={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false)
      }}
      className={cn(
        'rounded-lg border border-input/60 border-dashed bg-muted/50 p-3',
        isOver && 'border-primary bg-primary-tint',
      )}
    >
      {name ? (
        <Progress label={`Uploading ${name}`} value={progress ?? null} />
      ) : (
        <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
          <Icon aria-hidden className="size-5 shrink-0 text-muted-foreground" />
          <span className="min-w-32 flex-1 font-medium">{title}</span>
          {children}
          <Button variant="outline" size="sm" onClick={() => input.current?.click()}>
            Choose a file
          </Button>
        </div>
      )}
      {message && !name && (
        <p role="alert" className="mt-2 flex items-center gap-2 text-destructive text-xs">
          <span className="min-w-0 flex-1">{message}</span>
          {retry && (
            <Button variant="outline" size="sm" onClick={retry}>
              Try again
            </Button>
          )}
        </p>
      )}
      <input
        ref={input}
        type="file"
        hidden
        accept={accept}
        aria-label={title}
        onChange={(event) => {
          const [file] = event.target.files ?? []
          if (file) void upload.upload(file)
          event.target.value = ''
        }}
      />
    </div>
  )
}

/*
 * Lists a task's files and lets editors add, open and remove them. Chosen and dropped files both
 * go through `take`, which starts the uploads and counts those under way; the list itself comes
 * from the attachment records. The visible button clicks a hidden file input, and that gives
 * keyboard users the same way in as dropping.
 */
import { Download, File, FileImage, FileText, LoaderCircle, Trash2, Upload } from 'lucide-react'
import { useRef, useState } from 'react'
import { openFile } from '#core/files/openFile.ts'
import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import {
  addressOf,
  attachmentRecords,
  removeAttachment,
  uploadFile,
  type WorkstepAttachment,
} from './attachments.ts'

/** A task's files. They are dropped here, or chosen. */
export function Attachments({ taskId }: { taskId: string }) {
  const { workspaceId } = useWorkstepApp()
  const { canEdit } = useProject()
  const { rows: attachments } = attachmentRecords.useList(taskId)
  // A count rather than a flag, because several uploads overlap. With 3 files it rises to 3, and
  // the button stays disabled until the last one settles and it is 0 again.
  const [uploads, setUploads] = useState(0)
  const [isOver, setOver] = useState(false)
  const chooser = useRef<HTMLInputElement>(null)
  // Starts each upload without waiting for the one before, so one that fails doesn't hold up the
  // rest.
  const take = (files: Iterable<File>) => {
    for (const file of files) {
      // The updater form matters: these calls run in one loop and finish at odd times, so a
      // `count` captured from the render would lose steps.
      setUploads((count) => count + 1)
      uploadFile(workspaceId, taskId, file)
        .catch(() => {})
        .finally(() => setUploads((count) => count - 1))
    }
  }
  // Readers see nothing when there are no files, while editors still get the place to drop them.
  // It has to stay below the hooks, which must run on each render.
  if (!canEdit && attachments.length === 0) return null
  return (
    <section aria-label="Attachments" className="flex flex-col gap-1.5">
      <header className="flex min-h-7 items-center">
        <h3 className="font-medium">Attachments ({attachments.length})</h3>
        {canEdit && (
          <Button
            size="sm"
            variant="ghost"
            className="ml-auto"
            disabled={uploads > 0}
            onClick={() => chooser.current?.click()}
          >
            {uploads > 0 ? (
              <LoaderCircle aria-hidden className="animate-spin" />
            ) : (
              <Upload aria-hidden />
            )}
            Upload
          </Button>
        )}
        <input
          ref={chooser}
          type="file"
          multiple
          hidden
          onChange={(event) => {
            take([...(event.target.files ?? [])])
            // Without this reset, choosing the same file again would not change the input's value,
            // and no change event would come.
            event.target.value = ''
          }}
        />
      </header>
      {canEdit && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the button above takes files by keyboard.
        <div
          onDragOver={(event) => {
            // An element accepts drops only if its dragover is cancelled; without this line
            // `onDrop` would not fire.
            event.preventDefault()
            setOver(true)
          }}
          onDragLeave={() => setOver(false)}
          onDrop={(event) => {
            // Keeps the browser from opening the dropped file in place of the app. No dragleave
            // follows a drop, so the highlight is cleared here too.
            event.preventDefault()
            setOver(false)
            take([...event.dataTransfer.files])
          }}
          className={cn(
            'rounded-md border border-dashed px-3 py-2 text-center text-muted-foreground text-xs',
            isOver && 'border-primary bg-primary-tint text-primary',
          )}
        >
          {isOver ? 'Drop files here' : 'Drag & drop files or click Upload'}
        </div>
      )}
      {attachments.map((attachment) => (
        <div key={attachment.id} className="group/file flex min-h-10 items-center gap-2 border-b">
          <Thumbnail attachment={attachment} />
          <button
            type="button"
            onClick={() => openFile(addressOf(attachment), { name: attachment.file_name })}
            className="min-w-0 flex-1 truncate py-0.5 text-left hover:underline"
          >
            {attachment.file_name}
          </button>
          <span className="text-muted-foreground text-xs tabular-nums">
            {formatFileSize(attachment.file_size)}
          </span>
          <IconButton
            icon={Download}
            size="icon-sm"
            label="Download"
            onClick={() => openFile(addressOf(attachment), { name: attachment.file_name })}
          />
          {canEdit && (
            <IconButton
              icon={Trash2}
              size="icon-sm"
              label="Remove"
              onClick={() => removeAttachment(attachment)}
            />
          )}
        </div>
      ))}
    </section>
  )
}

/**
 * Shows the picture itself where it can, and an icon for its kind otherwise.
 */
function Thumbnail({ attachment }: { attachment: WorkstepAttachment }) {
  const { mime_type } = attachment
  const isPicture = /^image\/(png|jpe?g|gif|webp|avif)$/.test(mime_type)
  // A hook can't be called conditionally, so other files pass undefined instead of skipping the
  // call.
  const { url } = useSignedStorageUrl(isPicture ? { url: addressOf(attachment) } : undefined)
  if (isPicture && url) {
    return <img src={url} alt="" className="size-8 shrink-0 rounded-sm object-cover" />
  }
  // A picture whose address isn't there yet gets the image icon. The loose pattern catches types
  // such as `application/pdf`, `text/plain` and `application/msword`; an SVG matches neither test
  // and gets the plain file icon.
  const Icon = isPicture ? FileImage : /pdf|text|word/.test(mime_type) ? FileText : File
  return <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
}

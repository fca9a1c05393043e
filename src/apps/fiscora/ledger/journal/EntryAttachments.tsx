import { Paperclip, X } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { formatFileSize } from '#lib/fileSize.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { attachmentTypes, useJournalAttachments } from './attachments.ts'
import type { JournalEntry } from './entries.ts'

export function EntryAttachments({ entry, canEdit }: { entry: JournalEntry; canEdit: boolean }) {
  const { attachments, upload, remove, download } = useJournalAttachments(entry, canEdit)
  const confirm = useConfirm()
  const input = useRef<HTMLInputElement>(null)
  const [busy, run] = useBusy()
  return (
    <div className="flex flex-wrap items-center gap-2">
      {attachments.map((attachment) => (
        <span
          key={attachment.id}
          className="flex h-8 items-center gap-1 rounded-md border pr-0.5 pl-2.5"
        >
          <button
            type="button"
            onClick={() => download(attachment)}
            className="flex max-w-56 items-center gap-2 hover:underline"
          >
            <Paperclip aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />
            <span className="truncate">{attachment.name}</span>
            <span className="shrink-0 text-muted-foreground text-xs">
              {formatFileSize(attachment.size)}
            </span>
          </button>
          {canEdit && (
            <IconButton
              icon={X}
              size="icon-sm"
              label={`Remove ${attachment.name}`}
              onClick={async () => {
                const agreed = await confirm({
                  title: `Remove ${attachment.name}?`,
                  description: entry.is_posted
                    ? 'It proves a posted entry, and its file is deleted for good.'
                    : 'Its file is deleted for good.',
                  confirmLabel: 'Remove',
                })
                if (agreed) await remove(attachment.id)
              }}
            />
          )}
        </span>
      ))}
      {canEdit && (
        <>
          <Button variant="outline" size="sm" busy={busy} onClick={() => input.current?.click()}>
            <Paperclip aria-hidden /> Attach
          </Button>
          <input
            ref={input}
            type="file"
            hidden
            accept={attachmentTypes.join()}
            onChange={({ target }) => {
              const [file] = target.files ?? []
              target.value = ''
              // A refused file tells why by itself.
              if (file) run(() => upload(file).catch(() => {}))
            }}
          />
        </>
      )}
    </div>
  )
}

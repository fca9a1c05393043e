import { ArrowUp, FileText, Paperclip, Square, X } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, type RefObject, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { controlBoxClass } from '#core/ui/controlClass.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import {
  attachmentLabel,
  type ChatAttachment,
  mergeAttachments,
  readImageAttachment,
  readPdfAttachment,
  releaseAttachment,
} from '../attachments/chatAttachments.ts'

interface ChatComposerProps {
  field: RefObject<HTMLTextAreaElement | null>
  text: string
  onTextChange: (text: string) => void
  attachments: readonly ChatAttachment[]
  onAttachmentsChange: (attachments: readonly ChatAttachment[]) => void
  isRunning: boolean
  disabled?: boolean
  onSend: () => void
  onStop: () => void
  /** A slash at the beginning of a word, at this place in the text. */
  onSlash: (at: number) => void
  placeholder: string
  /** Further buttons. */
  children?: ReactNode
}

const isPdf = ({ type, name }: File) => type === 'application/pdf' || /\.pdf$/i.test(name)

/** Where a question is written. Enter sends it, with Shift it begins a new line. */
export function ChatComposer({
  field,
  text,
  onTextChange,
  attachments,
  onAttachmentsChange,
  isRunning,
  disabled,
  onSend,
  onStop,
  onSlash,
  placeholder,
  children,
}: ChatComposerProps) {
  const [refused, setRefused] = useState<readonly string[]>([])
  const files = useRef<HTMLInputElement>(null)

  const add = async (chosen: readonly File[]) => {
    if (chosen.length === 0) return
    const read = await Promise.all(
      chosen.map((file) => (isPdf(file) ? readPdfAttachment(file) : readImageAttachment(file))),
    )
    const good = read.filter((file) => 'kind' in file)
    const { merged, rejected } = mergeAttachments(attachments, good)
    for (const file of good) if (!merged.includes(file)) releaseAttachment(file)
    setRefused([...read.flatMap((file) => ('error' in file ? [file.error] : [])), ...rejected])
    onAttachmentsChange(merged)
  }
  const followKeys = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing) {
      event.preventDefault()
      if (!isRunning && text.trim()) onSend()
    } else if (event.key === '/') {
      const at = event.currentTarget.selectionStart
      if (/(^|\s)$/.test(text.slice(0, at))) onSlash(at)
    }
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: takes files that are dropped, which the button does as well.
    <div
      onDragOver={(event) => event.preventDefault()}
      onDrop={(event) => {
        event.preventDefault()
        void add([...event.dataTransfer.files])
      }}
      className={cn(controlBoxClass, 'flex flex-col gap-1 p-1.5 has-data-disabled:opacity-100')}
    >
      {attachments.length > 0 && (
        <ul className="flex flex-wrap gap-1.5 p-1">
          {attachments.map((file) => (
            <li
              key={file.id}
              className="flex h-9 max-w-72 items-center gap-1.5 rounded-md border bg-card pr-0.5 pl-1.5 text-xs"
            >
              {file.kind === 'image' ? (
                <img src={file.previewUrl} alt="" className="size-6 rounded-sm object-cover" />
              ) : (
                <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
              )}
              <span className="min-w-0 truncate" title={attachmentLabel(file)}>
                {file.name}
              </span>
              {file.kind === 'pdf' && file.truncated && (
                <span className="shrink-0 text-warning">
                  to page {file.pageCount} of {file.totalPages}
                </span>
              )}
              <IconButton
                icon={X}
                size="icon-sm"
                label={`Remove ${file.name}`}
                className="size-6"
                onClick={() => {
                  releaseAttachment(file)
                  onAttachmentsChange(attachments.filter((other) => other !== file))
                }}
              />
            </li>
          ))}
        </ul>
      )}
      {refused.length > 0 && (
        <ul role="alert" className="px-1.5 text-destructive text-xs">
          {refused.map((reason) => (
            <li key={reason}>{reason}</li>
          ))}
        </ul>
      )}
      <textarea
        ref={field}
        rows={1}
        value={text}
        disabled={disabled}
        aria-label="Message to Jotwell AI"
        placeholder={placeholder}
        onChange={(event) => onTextChange(event.target.value)}
        onKeyDown={followKeys}
        onPaste={(event) => {
          const pasted = [...event.clipboardData.files]
          if (pasted.length === 0) return
          event.preventDefault()
          void add(pasted)
        }}
        className="field-sizing-content max-h-48 min-h-9 resize-none bg-transparent px-1.5 py-1 outline-none placeholder:text-muted-foreground disabled:opacity-50"
      />
      <div className="flex items-center gap-0.5">
        <IconButton
          icon={Paperclip}
          size="icon-sm"
          label="Attach pictures or PDF files"
          disabled={disabled}
          className="text-muted-foreground"
          onClick={() => files.current?.click()}
        />
        {children}
        {isRunning ? (
          <IconButton
            icon={Square}
            size="icon-sm"
            variant="secondary"
            label="Stop"
            className="ml-auto"
            onClick={onStop}
          />
        ) : (
          <IconButton
            icon={ArrowUp}
            size="icon-sm"
            variant="default"
            label="Send"
            className="ml-auto"
            disabled={disabled || !text.trim()}
            onClick={onSend}
          />
        )}
      </div>
      <input
        ref={files}
        type="file"
        accept="image/png,image/jpeg,image/gif,image/webp,application/pdf"
        aria-label="Attachments"
        multiple
        hidden
        onChange={(event) => {
          void add([...(event.target.files ?? [])])
          event.target.value = ''
        }}
      />
    </div>
  )
}

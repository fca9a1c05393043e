/*
 * Asks for an address and hands it on in two forms, as read and as embed URL. The button and the
 * Enter key take the same path: the text is read, a mistake is shown at the field, and the parent
 * is called only when there is none. Closing is left to the parent, since the dialog is open for
 * as long as it is mounted.
 */
import { Link2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { readEmbedAddress, toEmbedUrl } from '../elements/embed/toEmbedUrl.ts'

interface EmbedUrlDialogProps {
  onClose: () => void
  onConfirm: (url: string, embedUrl: string) => void
}

/** Asks for the page that is to stand on the board. */
export function EmbedUrlDialog({ onClose, onConfirm }: EmbedUrlDialogProps) {
  const [text, setText] = useState('')
  const [mistake, setMistake] = useState<string>()
  const confirm = () => {
    const read = readEmbedAddress(text)
    // The result carries either a mistake or a URL; this check also narrows the type, so
    // `read.url` can be used below.
    if ('mistake' in read) return setMistake(read.mistake)
    onConfirm(read.url, toEmbedUrl(read.url))
  }
  return (
    <Dialog
      open
      size="sm"
      onOpenChange={onClose}
      title={
        <span className="flex items-center gap-2">
          <Link2 aria-hidden className="size-4" /> Embed URL
        </span>
      }
      description="Paste a URL to embed on the canvas. Supports YouTube, Vimeo, Figma, Loom, Google Docs, and any website."
    >
      <DialogBody>
        <Field label="Address" error={mistake}>
          <Input
            autoFocus
            value={text}
            placeholder="https://www.youtube.com/watch?v=..."
            onValueChange={(next) => {
              setText(next)
              // The message was about the former text, so typing takes it away until the next
              // attempt.
              setMistake(undefined)
            }}
            onKeyDown={(event) => {
              if (event.key !== 'Enter') return
              // The key would press the button that has the focus once the dialog is gone.
              event.preventDefault()
              confirm()
            }}
          />
        </Field>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <Button onClick={confirm}>Embed</Button>
      </DialogFooter>
    </Dialog>
  )
}

/*
 * Shows a snippet that puts a booking page, or one event type, on another website. The chosen
 * kind, height and button text are local state, and the code is rebuilt from them on every render,
 * so the preview and the copied text are the same string. Nothing is stored.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { bookingLink } from '../parts/useDaymark.ts'
import { type EmbedKind, embedCode } from './embedCode.ts'

const kinds = [
  { value: 'inline' as const, label: 'Inside the page' },
  { value: 'popup' as const, label: 'Button' },
  { value: 'badge' as const, label: 'Floating badge' },
]

interface EmbedCodeGeneratorProps {
  name: string
  /** One event type; the whole page without. */
  slug?: string
  onClose: () => void
}

export function EmbedCodeGenerator({ name, slug, onClose }: EmbedCodeGeneratorProps) {
  const [kind, setKind] = useState<EmbedKind>('inline')
  // Kept as text so that the field can be emptied while typing. It becomes a number only when the
  // code is built.
  const [height, setHeight] = useState('700')
  const [buttonText, setButtonText] = useState('Book a meeting')
  // Without a slug this is the address of the whole booking page. It has to be absolute, since
  // `new URL` below throws on a relative one.
  const address = bookingLink(name, slug)
  // All options are passed whatever the kind. An empty height turns into 0 and falls back to 700,
  // as does a typed 0, whereas 450 stays 450. The inline address carries `?embed=1`, the popup
  // address doesn't, and `matchText` is only the path of the address.
  const code = embedCode(kind, {
    embedAddress: `${address}?embed=1`,
    width: '100%',
    height: Number(height) || 700,
    matchText: new URL(address).pathname,
    popupAddress: address,
    buttonText,
  })
  return (
    <Dialog
      open
      size="lg"
      onOpenChange={onClose}
      title="Put on a website"
      description="Paste this where visitors should book."
    >
      <DialogBody>
        <SegmentedControl label="Kind" options={kinds} value={kind} onValueChange={setKind} />
        {kind === 'inline' ? (
          <Field label="Height">
            <NumericInput
              noFormat
              value={height}
              onChange={setHeight}
              suffix="px"
              className="w-32"
            />
          </Field>
        ) : (
          <Field label="Text on the button">
            <Input maxLength={100} value={buttonText} onValueChange={setButtonText} />
          </Field>
        )}
        <pre className="max-h-72 overflow-auto rounded-md border bg-muted p-3 font-mono text-xs">
          {code}
        </pre>
      </DialogBody>
      <DialogFooter>
        <Button onClick={() => copyText(code, 'Code copied')}>Copy code</Button>
      </DialogFooter>
    </Dialog>
  )
}

/*
 * Collects a description and a style for an app's new icon and hands both to the drawing call.
 * Typing and the quick suggestions write to the same prompt, which is sent with the app's id and
 * name. The callback given to the hook ends the round by clearing the prompt and closing the
 * dialog. An error of the call appears at the top, with a way to run it again.
 */
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { logoStyles, useRegenerateIcon } from '../logos/logos.ts'
import type { StudioApp } from './iconStyles.ts'

/**
 * A click replaces whatever was typed with the whole sentence. The text also serves as the React
 * key, so no two may be alike.
 */
const suggestions = [
  'Simpler, with fewer lines',
  'A single bold shape',
  'Two overlapping forms in two tones',
  'Softer, with round corners',
]

interface RegenerateIconDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  app: StudioApp
}

/** Has another icon drawn for an app. */
export function RegenerateIconDialog({ open, onOpenChange, app }: RegenerateIconDialogProps) {
  // Trimmed just for the button's check: two spaces keep it disabled, while a real description is
  // sent as typed.
  const [prompt, setPrompt] = useState('')
  // Not reset with the prompt, so the next drawing starts from the style used last while this
  // component stays mounted.
  const [style, setStyle] = useState('modern')
  // The state outlives a closed dialog if the parent keeps this component mounted, so without the
  // reset the old description would be there on reopening.
  const drawing = useRegenerateIcon(() => {
    setPrompt('')
    onOpenChange(false)
  })
  // Renamed with a capital because JSX takes a lower-case tag for an HTML element.
  const { icon: Icon } = app
  return (
    <Dialog open={open} onOpenChange={onOpenChange} title={`Regenerate ${app.name} Icon`} size="sm">
      <DialogBody>
        <AiNotice error={drawing.error} onRetry={drawing.again} />
        <div className="flex items-center gap-3 rounded-lg bg-muted p-3">
          <Icon aria-hidden size={32} strokeWidth={1.6} style={{ color: app.brandColor }} />
          <div>
            <p className="font-medium">{app.name}</p>
            <p className="text-muted-foreground text-xs">
              Current icon — will not be replaced until you accept
            </p>
          </div>
        </div>
        <Field label="Describe the new icon">
          <Textarea
            autoFocus
            maxLength={2000}
            placeholder="e.g. A minimalist pencil on paper, amber tones..."
            value={prompt}
            onChange={(event) => setPrompt(event.target.value)}
          />
        </Field>
        <div>
          <p className="mb-1.5 text-muted-foreground text-xs">Quick suggestions</p>
          <div className="flex flex-wrap gap-1.5">
            {suggestions.map((text) => (
              <Button key={text} variant="secondary" size="sm" onClick={() => setPrompt(text)}>
                {text}
              </Button>
            ))}
          </div>
        </div>
        <Field label="Icon Style">
          <Select value={style} onValueChange={setStyle} options={logoStyles} />
        </Field>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <AiButton
          call={drawing}
          disabled={!prompt.trim()}
          onClick={() => drawing.run({ prompt, app_id: app.id, app_name: app.name, style })}
        >
          Generate Icon
        </AiButton>
      </DialogFooter>
    </Dialog>
  )
}

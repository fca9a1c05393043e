/*
 * Collects a name, a description, a style and a colour, and orders a logo with them. The fields
 * live in local state until the button passes them to useGenerateLogo, which runs the call and
 * holds its error for the notice. The dialog closes through onClose both when it is dismissed and
 * when a logo was drawn. After a failure it stays open with everything that was typed.
 */
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { Button } from '#core/ui/Button.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { companyNameOf } from '#core/workspaces/workspaces.ts'
import { logoStyles, useGenerateLogo } from './logos.ts'

/**
 * The first one is the starting colour, so the list must not be empty.
 */
const colors = ['#2f55b7', '#0e7490', '#15803d', '#ea580c', '#db2777', '#7c3aed', '#171717']

/**
 * Picking an idea replaces the whole description instead of adding to it. The texts also serve as
 * React keys, so they have to differ from one another.
 */
const ideas = [
  'A bird made of two curves',
  'An abstract letter from three bars',
  'A mountain inside a circle',
  'Two shapes that hold each other',
]

/** Has a logo's mark drawn. Its name is set beside it in type. */
export function NewLogoDialog({ onClose }: { onClose: () => void }) {
  // Hands over onClose as the step that follows a finished drawing.
  const drawing = useGenerateLogo(onClose)
  const { currentWorkspace } = useWorkspace()
  // The function form works the name out on the first render only, so a later change of the
  // workspace's name does not overwrite what was typed.
  const [name, setName] = useState(() => companyNameOf(currentWorkspace))
  // Marks the dialog body as dirty once it holds more than spaces: the attribute is then present,
  // and left out otherwise. The other fields do not count, since they start out filled.
  const [prompt, setPrompt] = useState('')
  // Has to be one of the values in logoStyles, or the select has no option to show for it.
  const [style, setStyle] = useState('modern')
  // A single colour here, but the order takes a list, so it is sent as a list of one.
  const [color, setColor] = useState(colors[0]!)
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="New logo"
      description="A mark is drawn after your words. It takes up to a minute."
    >
      <DialogBody data-dirty={prompt.trim() ? '' : undefined}>
        <AiNotice error={drawing.error} onRetry={drawing.again} />
        <Field label="Name" help="Stands beside the mark, and below it.">
          <Input maxLength={100} value={name} onValueChange={setName} />
        </Field>
        <Field label="What should it show?">
          <Textarea
            maxLength={2000}
            placeholder="What the company does, and what people should feel"
            value={prompt}
            onChange={(event) => setPrompt(event.target.value)}
          />
        </Field>
        <div className="-mt-2 flex flex-wrap gap-1.5">
          {ideas.map((idea) => (
            <Button key={idea} variant="secondary" size="sm" onClick={() => setPrompt(idea)}>
              {idea}
            </Button>
          ))}
        </div>
        <Field label="Style">
          <Select value={style} onValueChange={setStyle} options={logoStyles} />
        </Field>
        <Field label="Main colour" className="pb-1">
          <ColorPalette label="Main colour" presets={colors} value={color} onChange={setColor} />
        </Field>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <AiButton
          call={drawing}
          disabled={!name.trim() || !prompt.trim()}
          onClick={() =>
            drawing.run({ name: name.trim(), prompt: prompt.trim(), style, colors: [color] })
          }
        >
          Draw it
        </AiButton>
      </DialogFooter>
    </Dialog>
  )
}

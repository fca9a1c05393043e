import { ArrowLeft } from 'lucide-react'
import { useMemo } from 'react'
import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { registryWith } from '#lib/templates/variables.ts'
import { optionsOf } from '../../../parts/optionsOf.ts'
import { templateCategories } from '../gallery/templateCategories.ts'
import type { StudioTemplate } from '../template.ts'
import { StudioEditor } from './StudioEditor.tsx'

interface TemplateEditorProps {
  template: StudioTemplate
  onSave: (template: StudioTemplate) => Promise<void>
  onClose: () => void
}

/** A template of the company's own: its name, and the text that its documents begin with. */
export function TemplateEditor({ template, onSave, onClose }: TemplateEditorProps) {
  const { values, changed, edit, discard } = useEdits('studio-template', template)
  const registry = useMemo(() => registryWith(template.customVariables), [template])
  const close = async () => {
    const isSure =
      changed.length === 0 ||
      (await confirm({
        title: 'Discard unsaved changes?',
        description: 'Your changes to this template have not been saved.',
        confirmLabel: 'Discard changes',
        cancelLabel: 'Keep editing',
        destructive: true,
      }))
    if (!isSure) return
    discard()
    onClose()
  }
  return (
    <div className="-mx-6 -mb-6 flex h-[calc(100%+1.5rem)] min-h-0 flex-col border-t">
      <header className="flex shrink-0 items-center gap-2 border-b px-4 py-2">
        <Button variant="ghost" size="sm" onClick={close}>
          <ArrowLeft aria-hidden />
          Studio
        </Button>
        <h2 className="min-w-0 flex-1 truncate font-semibold text-base">{values.name}</h2>
        <Button
          disabled={changed.length === 0 || !values.name.trim()}
          onClick={async () => {
            await onSave(values)
            discard()
            onClose()
          }}
        >
          Save template
        </Button>
      </header>
      <div className="flex min-h-0 flex-1">
        <StudioEditor
          value={values.body}
          onChange={(body) => edit({ body })}
          registry={registry}
          className="min-h-0 flex-1 overflow-y-auto"
        />
        <aside className="flex w-80 shrink-0 flex-col gap-4 overflow-y-auto border-l p-4">
          <Field label="Name">
            <Input value={values.name} onValueChange={(name) => edit({ name })} />
          </Field>
          <Field label="Description">
            <Textarea
              value={values.description}
              onChange={(event) => edit({ description: event.target.value })}
            />
          </Field>
          <Field label="Category">
            <Select
              options={optionsOf(templateCategories)}
              value={values.category}
              onValueChange={(category) => edit({ category })}
            />
          </Field>
        </aside>
      </div>
    </div>
  )
}

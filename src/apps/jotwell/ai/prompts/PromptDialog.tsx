import { useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { promptVariables } from './expandPromptVariables.ts'
import {
  deleteSavedPrompt,
  longestBody,
  longestTitle,
  type SavedPrompt,
  saveSavedPrompt,
} from './savedPrompts.ts'

interface PromptDialogProps {
  /** The prompt to change; without one a new one is written. */
  prompt?: SavedPrompt
  /** What a new one begins with. */
  body?: string
  workspaceId: string
  onClose: () => void
}

export function PromptDialog({ prompt, body = '', workspaceId, onClose }: PromptDialogProps) {
  const [title, setTitle] = useState(prompt?.title ?? '')
  const [text, setText] = useState(prompt?.body ?? body)
  const [shared, setShared] = useState(prompt?.shared ?? false)
  const caret = useRef(text.length)

  const save = async () => {
    const saved = await saveSavedPrompt({ id: prompt?.id, title, body: text, shared, workspaceId })
    if (!('error' in saved)) return
    if (!title.trim()) return { title: saved.error }
    if (!text.trim()) return { body: saved.error }
    throw new Error(saved.error)
  }
  return (
    <FormDialog
      title={prompt ? 'Edit prompt' : 'New prompt'}
      submitLabel="Save prompt"
      size="md"
      onSubmit={save}
      onClose={onClose}
      aside={
        prompt && (
          <Button
            variant="ghost"
            className="text-destructive"
            onClick={() => deleteSavedPrompt(prompt.id).then(onClose)}
          >
            Delete
          </Button>
        )
      }
    >
      <Field name="title" label="Title" className="col-span-2">
        <Input name="title" maxLength={longestTitle} value={title} onValueChange={setTitle} />
      </Field>
      <Field
        name="body"
        label="Prompt"
        className="col-span-2"
        help="Variables are filled in when the prompt is used."
      >
        <Textarea
          name="body"
          maxLength={longestBody}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onSelect={(event) => {
            caret.current = event.currentTarget.selectionStart
          }}
        />
      </Field>
      <div className="col-span-2 flex flex-wrap gap-1.5">
        {Object.entries(promptVariables).map(([name, label]) => (
          <Button
            key={name}
            size="sm"
            variant="outline"
            onClick={() => {
              const written = `{{${name}}}`
              setText(text.slice(0, caret.current) + written + text.slice(caret.current))
              caret.current += written.length
            }}
          >
            {label}
          </Button>
        ))}
      </div>
      <Checkbox
        checked={shared}
        onCheckedChange={setShared}
        label="Offer it to everyone in this workspace"
        className="col-span-2"
      />
    </FormDialog>
  )
}

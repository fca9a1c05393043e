import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { documentTypes } from '#lib/documents/documentTypes.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { generateDocument } from './generateDocument.ts'

interface GenerateDocumentDialogProps {
  open: boolean
  onClose: () => void
  /** Gives nothing when the document could not be stored. */
  onGenerated: (title: string, content: RichDocument) => Promise<unknown>
}

export function GenerateDocumentDialog({
  open,
  onClose,
  onGenerated,
}: GenerateDocumentDialogProps) {
  const { currentWorkspace } = useWorkspace()
  const [description, setDescription] = useState('')
  const [type, setType] = useState('auto')
  const generating = useAiCall(
    async (asked: { description: string; type: string }, signal) => {
      try {
        const { id = '' } = currentWorkspace ?? {}
        return await generateDocument(id, asked.description, asked.type, signal)
      } catch (error) {
        if (!signal.aborted) {
          console.error('AI generation error:', error)
          toast.error(
            error instanceof Error
              ? error.message || 'Failed to generate document'
              : 'An unexpected error occurred',
          )
        }
        throw error
      }
    },
    async (made) => {
      if (!made) {
        toast.error('Please sign in to use AI generation')
        return
      }
      if (!(await onGenerated(made.title, made.content))) return
      toast.success('Document generated successfully!')
      setDescription('')
      setType('auto')
      onClose()
    },
  )
  const { isRunning } = generating
  const close = () => {
    generating.stop()
    onClose()
  }

  return (
    <Dialog open={open} onOpenChange={close} title="Generate Document with AI">
      <DialogBody>
        <AiNotice>Begin with a template instead.</AiNotice>
        <Field label="Document Type">
          <Select
            className="w-full"
            value={type}
            options={documentTypes}
            onValueChange={setType}
            disabled={isRunning}
          />
        </Field>
        <Field
          label="Describe your document"
          help="Be as specific as possible - include parties, terms, key sections, and any details you want included."
        >
          <Textarea
            rows={5}
            value={description}
            disabled={isRunning}
            onChange={({ target }) => setDescription(target.value)}
            placeholder="e.g. A non-disclosure agreement between Acme Corp and a freelance developer for a 6-month project involving proprietary AI technology..."
          />
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={close}>
          Cancel
        </Button>
        <AiButton
          call={generating}
          disabled={!description.trim()}
          onClick={() => generating.run({ description, type })}
        >
          Generate
        </AiButton>
      </DialogFooter>
    </Dialog>
  )
}

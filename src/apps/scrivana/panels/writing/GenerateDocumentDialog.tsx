import { Sparkles } from 'lucide-react'
import { useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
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
  const isReady = useAiReady()
  const { currentWorkspace } = useWorkspace()
  const [description, setDescription] = useState('')
  const [type, setType] = useState('auto')
  const [isGenerating, setGenerating] = useState(false)

  const generate = async () => {
    if (!description.trim()) {
      toast.error('Please describe the document you want to create')
      return
    }
    setGenerating(true)
    try {
      const made = await generateDocument(currentWorkspace?.id ?? '', description, type)
      if (!made) {
        toast.error('Please sign in to use AI generation')
        return
      }
      if (!(await onGenerated(made.title, made.content))) return
      toast.success('Document generated successfully!')
      setDescription('')
      setType('auto')
      onClose()
    } catch (error) {
      console.error('AI generation error:', error)
      toast.error(
        error instanceof Error
          ? error.message || 'Failed to generate document'
          : 'An unexpected error occurred',
      )
    } finally {
      setGenerating(false)
    }
  }

  return (
    <Dialog open={open} onOpenChange={onClose} title="Generate Document with AI">
      <DialogBody>
        <AiNotice>Begin with a template instead.</AiNotice>
        <Field label="Document Type">
          <Select
            className="w-full"
            value={type}
            options={documentTypes}
            onValueChange={setType}
            disabled={isGenerating}
          />
        </Field>
        <Field
          label="Describe your document"
          help="Be as specific as possible - include parties, terms, key sections, and any details you want included."
        >
          <Textarea
            rows={5}
            value={description}
            disabled={isGenerating}
            onChange={({ target }) => setDescription(target.value)}
            placeholder="e.g. A non-disclosure agreement between Acme Corp and a freelance developer for a 6-month project involving proprietary AI technology..."
          />
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" disabled={isGenerating} onClick={onClose}>
          Cancel
        </Button>
        <Button
          disabled={!description.trim() || isGenerating || !isReady}
          aria-busy={isGenerating || undefined}
          onClick={() => void generate()}
        >
          {isGenerating ? (
            <>
              <Spinner /> Generating...
            </>
          ) : (
            <>
              <Sparkles aria-hidden /> Generate
            </>
          )}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}

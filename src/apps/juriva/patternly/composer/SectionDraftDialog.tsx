/*
 * Lets a model draft the body of one section and shows the result before anything is taken over.
 * The request carries the template's title, language and jurisdictions, along with the titles of
 * the other sections. The answer is turned into rich text nodes, which are both what the preview
 * shows and what onDrafted receives. Asking again replaces the preview; cancelling leaves the
 * section as it was.
 */
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { RichText } from '#core/richText/RichText.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import type { RichNode } from '#lib/richText/document.ts'
import type { TemplateSection } from '#lib/templates/sections.ts'
import { countryName } from '../parts/choices.ts'
import { askAi, draftedContent } from '../records/ai.ts'
import type { Template } from '../records/templates.ts'

interface SectionDraftDialogProps {
  template: Template
  section: TemplateSection
  sections: readonly TemplateSection[]
  /**
   * Gets the whole new body: it takes the place of the old one and isn't appended to it.
   */
  onDrafted: (content: RichNode[]) => void
  onClose: () => void
}

/** Has a model write one section. Nothing changes before its writer takes it. */
export function SectionDraftDialog({
  template,
  section,
  sections,
  onDrafted,
  onClose,
}: SectionDraftDialogProps) {
  // The others are told by their titles alone. The section itself and those without a title yield
  // an empty array, which flatMap drops: with "Parties", an untitled one and "Term", a draft for
  // "Term" sends just "Parties".
  const call = useAiCall((title: string, signal) =>
    askAi(
      {
        action: 'section',
        workspaceId: template.workspace_id ?? '',
        language: template.primary_language,
        jurisdictions: template.jurisdiction_codes.map(countryName),
        template: template.title,
        title,
        others: sections.flatMap((other) => (other.id === section.id ? [] : other.title || [])),
      },
      signal,
    ),
  )
  // Undefined before the first answer and for an empty one. That hides the preview and the button
  // that takes it, so an empty draft can't replace a text.
  const content = call.result?.text ? draftedContent(call.result.text) : undefined
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={`Draft “${section.title || 'Untitled section'}”`}
      description="A model writes it by its title and the other sections. Read it before you rely on it."
      size="lg"
    >
      <DialogBody>
        <AiNotice>You can write the section yourself.</AiNotice>
        <AiNotice call={call} />
        {content && (
          <div className="max-h-96 overflow-y-auto rounded-md border p-4">
            <RichText content={{ type: 'doc', content }} />
          </div>
        )}
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <AiButton
          call={call}
          variant={content ? 'outline' : 'default'}
          disabled={!section.title.trim()}
          onClick={() => call.run(section.title)}
        >
          {content ? 'Draft again' : 'Draft'}
        </AiButton>
        {content && (
          <Button
            onClick={() => {
              onDrafted(content)
              onClose()
            }}
          >
            {section.content.length > 0 ? 'Replace the text' : 'Use it'}
          </Button>
        )}
      </DialogFooter>
    </Dialog>
  )
}

/*
 * Shows a template's stored text without an editor, under a header with its title and badges.
 * Those who can edit in a workspace may generate a document from it, and may copy it into their
 * workspace if it is a standard one. After copying, control goes to onOpen with the copy's id, so
 * the user leaves this view for the new template.
 */
import { ChevronLeft, FileOutput } from 'lucide-react'
import { useState } from 'react'
import { RichText } from '#core/richText/RichText.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { GenerateDialog } from '../generate/GenerateDialog.tsx'
import { TemplateBadges } from '../parts/TemplateBadges.tsx'
import { usePatternly } from '../parts/usePatternly.ts'
import { copyTemplate, type Template, type TemplateText } from '../records/templates.ts'
import { templateViews } from './templateKit.tsx'

interface ReadingProps {
  template: Template
  stored: TemplateText
  onBack: () => void
  onOpen: (templateId: string) => void
}

/** A template that the reader doesn't write: a standard one, or a colleague's. */
export function Reading({ template, stored, onBack, onOpen }: ReadingProps) {
  // The right to edit governs the buttons here, not the text: an editor lands in this view too
  // when the template belongs elsewhere. Without a workspace there is nowhere to copy to, so the
  // buttons stay away.
  const { workspaceId, canEdit } = usePatternly()
  const [isGenerating, setGenerating] = useState(false)
  // Shared between the button and its action: the copying runs inside run, and busy is what the
  // button shows meanwhile.
  const [busy, run] = useBusy()
  return (
    <div className="flex h-full min-h-0 flex-col">
      <header className="flex shrink-0 flex-wrap items-center gap-2 border-b px-4 py-2">
        <IconButton icon={ChevronLeft} size="icon-sm" label="Back" onClick={onBack} />
        <h2 dir="auto" className="min-w-0 flex-1 truncate font-semibold text-base">
          {template.title}
        </h2>
        <TemplateBadges template={template} />
        {canEdit && workspaceId && (
          <>
            {template.is_standard && (
              <Button
                variant="outline"
                size="sm"
                busy={busy}
                onClick={() =>
                  run(async () => {
                    const success = 'Template installed in your workspace'
                    // The id exists only once the copy has been made, so opening waits for it. If
                    // copying fails, onOpen isn't called and the user stays with the original.
                    onOpen(await copyTemplate(template.id, workspaceId, success))
                  })
                }
              >
                Take over
              </Button>
            )}
            <Button size="sm" onClick={() => setGenerating(true)}>
              <FileOutput aria-hidden /> Generate
            </Button>
          </>
        )}
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <RichText
          content={stored.body}
          views={templateViews}
          className="mx-auto max-w-3xl px-6 py-6"
        />
      </div>
      {isGenerating && <GenerateDialog template={template} onClose={() => setGenerating(false)} />}
    </div>
  )
}

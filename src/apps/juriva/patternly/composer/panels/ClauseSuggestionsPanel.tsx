/*
 * Asks a model which clauses the template lacks and lists its answers, each with a priority and a
 * reason. Nothing is asked until the button is pressed; the press resolves the typed text and
 * hands it to the call, which adds the template's language, jurisdictions, category and present
 * section titles. Adding a suggestion goes through onAddSection, so the text itself stays in the
 * parent's hands.
 */
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { toast } from '#core/ui/toast.tsx'
import { resolveTemplateText } from '#lib/templates/fillTemplate.ts'
import { newTemplateSection } from '#lib/templates/sections.ts'
import { categoryName, countryName } from '../../parts/choices.ts'
import { askAi } from '../../records/ai.ts'
import type { PanelProps } from '../ComposerPanel.tsx'

/**
 * One badge tone for each priority. The literal types kept by "as const" let the lookup by
 * priority give a tone and not just a string.
 */
const tones = { high: 'warning', medium: 'primary', low: 'neutral' } as const

/** What a template still lacks, in the eyes of a model. */
export function ClauseSuggestionsPanel({
  template,
  text,
  onAddSection,
}: Pick<PanelProps, 'template' | 'text' | 'onAddSection'>) {
  // The asked text is whatever call.run receives, here the typed text with its unresolved fields
  // left standing. Empty titles turn into [] and flatMap drops them, so titles of 'Term', '' and
  // 'Notice' are sent as two known clauses. The signal is passed on so that the request can be
  // aborted.
  const call = useAiCall((asked: string, signal) =>
    askAi(
      {
        action: 'clauses',
        workspaceId: template.workspace_id ?? '',
        language: template.primary_language,
        jurisdictions: template.jurisdiction_codes.map(countryName),
        template: template.title,
        category: categoryName(template.category_id),
        text: asked,
        known: text.sections.flatMap(({ title }) => title || []),
      },
      signal,
    ),
  )
  // Undefined means that there is no result yet and brings up the invitation to ask; an empty list
  // is an answer and brings up the message that nothing is recommended.
  const suggestions = call.result?.suggestions
  return (
    <section className="flex flex-col gap-2 border-b pb-3">
      <header className="flex items-center justify-between gap-2">
        <h3 className="font-medium">Clause suggestions</h3>
        <AiButton
          call={call}
          size="sm"
          variant="outline"
          onClick={() =>
            call.run(resolveTemplateText(text.typed, {}, {}, { keepUnresolved: true }))
          }
        >
          Suggest clauses
        </AiButton>
      </header>
      <AiNotice call={call} />
      {call.isRunning ? (
        <p className="text-muted-foreground">Asking AI for recommendations…</p>
      ) : !suggestions ? (
        <p className="text-muted-foreground">
          Get AI suggestions for clauses worth adding based on the template's purpose and
          jurisdictions.
        </p>
      ) : (
        suggestions.length === 0 && (
          <p className="text-muted-foreground">
            No additional clauses recommended — the template looks complete.
          </p>
        )
      )}
      <ul className="flex flex-col gap-2">
        {suggestions?.map(({ title, priority, rationale }) => (
          <li key={title} className="rounded-md border px-3 py-2">
            <div className="flex items-center gap-2">
              <span className="min-w-0 flex-1 truncate font-medium">{title}</span>
              <Badge tone={tones[priority]}>{priority}</Badge>
              <Button
                size="sm"
                variant="ghost"
                onClick={() => {
                  // Only the title goes into the new section. The rationale stays in this panel
                  // and never enters the template.
                  onAddSection(newTemplateSection(title))
                  toast.success(`Added "${title}" — draft it with AI or write it inline`)
                }}
              >
                Add
              </Button>
            </div>
            <p className="text-muted-foreground text-xs">{rationale}</p>
          </li>
        ))}
      </ul>
    </section>
  )
}

/*
 * Lets the user search the clause library in the template's primary language and insert a clause
 * as a new section. The search words pass through useSettled before they reach the query, and each
 * clause found is compared with the sections already in the text. When AI is ready, the panel of
 * suggestions stands on top and adds its sections through the same onAddSection.
 */
import { useQuery } from '@tanstack/react-query'
import { Library, Plus } from 'lucide-react'
import { useState } from 'react'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { clauseLibrary, clauseToSection } from '../../records/clauses.ts'
import type { PanelProps } from '../ComposerPanel.tsx'
import { ClauseSuggestionsPanel } from './ClauseSuggestionsPanel.tsx'

/** Clauses to put into the template, and what a model thinks it lacks. */
export function ClausesPanel({ template, text, onAddSection }: PanelProps) {
  const hasAi = useAiReady()
  const [search, setSearch] = useState('')
  // The field shows the raw search at once, while the query gets only this value. Passing the raw
  // one would tie the query to each keystroke.
  const settled = useSettled(search)
  const language = template.primary_language
  // A template without a workspace has null here, which is turned into undefined for the library.
  const query = useQuery(
    clauseLibrary(template.workspace_id ?? undefined, { language, search: settled }),
  )
  // Worked out anew on each render, so the badge follows the sections as they come and go. It only
  // marks a clause: the insert button stays, and the same clause can go in twice. Sections without
  // a clause match no clause id.
  const used = new Set(text.sections.map(({ clause_id }) => clause_id))
  return (
    <>
      {hasAi && (
        <ClauseSuggestionsPanel template={template} text={text} onAddSection={onAddSection} />
      )}
      <SearchField
        label="Search clauses"
        value={search}
        onValueChange={setSearch}
        className="w-full shrink-0"
      />
      <QueryView
        query={query}
        failure="The clauses could not be loaded."
        empty={
          <EmptyHint
            icon={Library}
            title="No clauses found"
            hint="The library has none in this language, or none with these words."
          />
        }
      >
        {(clauses) => (
          <ul className="flex flex-col divide-y rounded-lg border">
            {clauses.map((clause) => (
              <li key={clause.id} className="flex items-start gap-2 px-3 py-2">
                <div className="min-w-0 flex-1">
                  <p className="flex items-center gap-1.5 font-medium">
                    <span className="truncate">{clause.title}</span>
                    {used.has(clause.id) && <Badge tone="success">In use</Badge>}
                  </p>
                  <p className="line-clamp-2 text-muted-foreground text-xs">{clause.body_text}</p>
                </div>
                <IconButton
                  icon={Plus}
                  size="icon-sm"
                  label={`Insert ${clause.title}`}
                  onClick={() => onAddSection(clauseToSection(clause))}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </>
  )
}

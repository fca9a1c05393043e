/*
 * Shows the writing tips as a list that folds open and narrows as somebody types. The search text
 * is the only state: the shown tips are worked out from it at each render, and it also decides
 * whether they start open.
 */
import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { Page } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { guidance } from './guidance.ts'

/** What helps newsletters to be read, in a few sentences each. */
export default function HeraldoInfoCenter() {
  const [search, setSearch] = useState('')
  // The search is held against both title and text, so a word found only inside a folded tip still
  // brings that tip up. Each tip unfolds once the field holds anything, which puts the matching
  // words in sight.
  const shown = guidance.filter(({ title, text }) => matchesSearch(search, [title, text]))
  return (
    <Page className="[&>*]:max-w-2xl">
      <SearchField label="Search the tips" value={search} onValueChange={setSearch} />
      {shown.length === 0 && <p className="text-muted-foreground">Nothing about that yet.</p>}
      {shown.length > 0 && (
        <Card className="divide-y p-0">
          {shown.map(({ title, text }) => (
            <details key={title} open={search !== ''} className="group px-4">
              <summary className="flex cursor-pointer list-none items-center gap-2 py-2.5 font-medium">
                <ChevronRight
                  aria-hidden
                  className="size-4 shrink-0 text-muted-foreground transition-transform group-open:rotate-90"
                />
                {title}
              </summary>
              <p className="pb-3 pl-6 text-muted-foreground">{text}</p>
            </details>
          ))}
        </Card>
      )}
    </Page>
  )
}

/*
 * Searches earlier translations for a word or phrase, in the projects' segments, in the
 * translation memory or in both. What is typed stays apart from what is asked: only the asked
 * term, place and languages form the query, so typing alone sends nothing. The query goes through
 * the chosen places in turn and gathers each one's hits part by part from the database, up to a
 * limit for each place. The result is shown as one list, with segments before memory entries, and
 * a hit in a file can be opened in the editor.
 */
import { useQuery } from '@tanstack/react-query'
import { Search, TextSearch } from 'lucide-react'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { LanguageFilter } from '../parts/LanguageFilter.tsx'
import { LanguagePair } from '../parts/LanguageName.tsx'
import { Found } from '../parts/SegmentText.tsx'
import { statusLook } from '../parts/statuses.ts'
import { useVersalo } from '../parts/useVersalo.ts'

interface ConcordanceHit {
  /**
   * Serves as the key in the list and, for a segment, as the target in the editor's address.
   */
  id: string
  /**
   * Named in the singular, unlike the "segments" that is asked for; `Hits` counts by this value.
   */
  source: 'segment' | 'tm'
  source_text: string
  target_text: string
  source_language: string
  target_language: string
  project_name?: string | null
  file_name?: string | null
  status?: string | null
  quality_score?: number | null
  usage_count?: number | null
  created_at: string
  /** Where the segment stands. */
  translation_id?: string
}

/**
 * What the query runs with. A missing language means that it isn't narrowed on that side.
 */
interface Asked {
  term: string
  source: 'all' | 'segments' | 'tm'
  from?: string
  to?: string
}

/**
 * Each part of the question is in the key, so an earlier search with the same choices has its own
 * cached result. Without a workspace or a term nothing is asked.
 */
const hitsOf = (workspaceId: string | undefined, { term, source, from, to }: Asked) =>
  tableQuery({
    key: ['versalo-concordance', workspaceId ?? null, term, source, from ?? null, to ?? null],
    tables: ['versalo_translation_memory', 'versalo_segments'],
    enabled: Boolean(workspaceId && term),
    read: async (signal) => {
      const places = source === 'all' ? (['segments', 'tm'] as const) : [source]
      const found: ConcordanceHit[] = []
      // One place after the other, so "all" gives up to 200 segments followed by up to 200 memory
      // entries, each sorted on its own.
      for (const p_in of places) {
        const wanted = { p_workspace_id: workspaceId!, p_term: term, p_in, p_from: from, p_to: to }
        found.push(...(await hitsIn(wanted, signal)))
      }
      return found
    },
  })

/**
 * Holds for each place, not for the whole list. `Hits` repeats the number in its note, so change
 * both together.
 */
const most = 200

/** Looks through one part after the other. Of the memory, the most used of all parts count. */
async function hitsIn(
  wanted: Parameters<typeof callDatabase<'versalo_concordance'>>[1],
  signal: AbortSignal,
): Promise<ConcordanceHit[]> {
  const hits: ConcordanceHit[] = []
  // The number of parts isn't known beforehand: the loop asks for 0, 1, 2 and so on until the
  // answer is null. An empty part doesn't end it. The signal is looked at between parts, so a call
  // under way is finished, but no further one starts once the search is dropped.
  for (let p_part = 0; !signal.aborted; p_part += 1) {
    const part = await callDatabase('versalo_concordance', { ...wanted, p_part })
    if (part === null) break
    hits.push(...(part as unknown as ConcordanceHit[]))
    // Segments may stop early: parts with 120 and 110 hits make 230, and the third is never asked
    // for. The memory must be read to its end, because its most used entry may be in the last
    // part.
    if (wanted.p_in === 'segments' && hits.length >= most) break
  }
  // Hits without a usage count are taken as 0. As the sort is stable, they keep the order in which
  // they were found, and only then is the list cut.
  return hits.sort((a, b) => (b.usage_count ?? 0) - (a.usage_count ?? 0)).slice(0, most)
}

const sources = [
  { value: 'all', label: 'Everywhere' },
  { value: 'segments', label: 'Projects' },
  { value: 'tm', label: 'Memory' },
] as const

/** How a word or phrase was translated so far. */
export default function ConcordanceView() {
  const { workspaceId } = useVersalo()
  const [params] = useSearchParams()
  // A `term` in the address fills the field and, through the state below, starts the search at
  // once. It is read for the first render only; a later change of the address doesn't reach the
  // field.
  const [text, setText] = useState(params.get('term') ?? '')
  const [asked, setAsked] = useState<Asked>({ term: text, source: 'all' })
  const query = useQuery(hitsOf(workspaceId, asked))
  // Keeps the other choices, so a new language or place repeats the search with the term last
  // sent, not with what is in the field.
  const change = (changed: Partial<Asked>) => setAsked({ ...asked, ...changed })
  return (
    <>
      <form
        onSubmit={(event) => {
          // Otherwise the browser would send the form and load the page anew.
          event.preventDefault()
          // A field with nothing but blanks becomes an empty term, which switches the query off
          // and brings back the introduction.
          change({ term: text.trim() })
        }}
      >
        <Toolbar>
          <SearchField
            autoFocus
            label="Word or phrase"
            value={text}
            onValueChange={(next) => {
              // Emptying the field takes effect without a submit, so no old hits stay below an
              // empty field.
              setText(next)
              if (!next) change({ term: '' })
            }}
          />
          <Button type="submit">
            <Search aria-hidden /> Search
          </Button>
          <SegmentedControl
            label="Where"
            options={[...sources]}
            value={asked.source}
            onValueChange={(source) => change({ source })}
          />
          <LanguageFilter
            label="From"
            value={asked.from}
            onValueChange={(from) => change({ from })}
          />
          <LanguageFilter label="Into" value={asked.to} onValueChange={(to) => change({ to })} />
        </Toolbar>
      </form>
      {asked.term ? (
        <QueryView
          query={query}
          failure="The search failed."
          empty={
            <EmptyState
              icon={TextSearch}
              title={`Nobody translated “${asked.term}” yet`}
              description="Try a part of the word, or another language."
              className="m-auto"
            />
          }
        >
          {(hits) => <Hits hits={hits} term={asked.term} />}
        </QueryView>
      ) : (
        <EmptyState
          icon={TextSearch}
          title="How was it translated before?"
          description="Finds words and parts of them in all projects and in the memory, in both languages."
          className="m-auto"
        />
      )}
    </>
  )
}

function Hits({ hits, term }: { hits: readonly ConcordanceHit[]; term: string }) {
  const { open } = useFrame()
  // The rest of the list are memory entries, so 30 hits with 12 segments leave 18. `counted` makes
  // the plural with an "s", hence the replacement of "entrys" in the line below.
  const segments = hits.filter(({ source }) => source === 'segment').length
  return (
    <>
      <p className="text-muted-foreground">
        {counted(segments, 'segment')},{' '}
        {counted(hits.length - segments, 'memory entry').replace('entrys', 'entries')}
        {(segments === 200 || hits.length - segments === 200) &&
          '. These are the first 200 of each.'}
      </p>
      <ul className="flex flex-col gap-2">
        {hits.map((hit) => (
          <li key={hit.id}>
            <Card className="flex flex-col gap-1.5 p-3">
              <div className="grid gap-3 @2xl/view:grid-cols-2">
                <p className="whitespace-pre-wrap break-words">
                  <Found text={hit.source_text} find={term} />
                </p>
                <p className="whitespace-pre-wrap break-words">
                  <Found text={hit.target_text || '—'} find={term} />
                </p>
              </div>
              <p className="flex flex-wrap items-center gap-x-3 gap-y-1 text-muted-foreground text-xs">
                <Badge tone={hit.source === 'tm' ? 'primary' : 'neutral'}>
                  {hit.source === 'tm' ? 'Memory' : statusLook(hit.status ?? '').label}
                </Badge>
                <LanguagePair source={hit.source_language} target={hit.target_language} />
                {[hit.project_name, hit.file_name].filter(Boolean).join(' / ')}
                {(hit.usage_count ?? 0) > 1 && <span>Used {hit.usage_count}×</span>}
                {hit.translation_id && (
                  <Button
                    size="sm"
                    variant="ghost"
                    className="ml-auto"
                    onClick={() => open(`editor/${hit.translation_id}?segment=${hit.id}`)}
                  >
                    Open
                  </Button>
                )}
              </p>
            </Card>
          </li>
        ))}
      </ul>
    </>
  )
}

/*
 * Shows the matters of a practice in the form that clients get, with a search and one matter open
 * at a time. Real matters come from a database function that does the searching; in a sample
 * workspace they are built here from sample records and filtered in the browser. Both end up in
 * one query-like object, so the rendering below doesn't need to know which it has.
 */
import { useQuery } from '@tanstack/react-query'
import { SearchX } from 'lucide-react'
import { useMemo, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { matchesSearch } from '#lib/text.ts'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { isSample, useSampleList } from '../records/sampled.ts'
import { sampleEvents } from '../records/samples/events.ts'
import { sampleMatters } from '../records/samples/matters.ts'
import { JurivaPortalMatter } from './JurivaPortalMatter.tsx'
import type { PortalMatter } from './portalMatter.ts'
import { shownMatter } from './samplePortal.ts'

/**
 * The search is part of the key, so each term has a cached result of its own. The query stays
 * disabled without a workspace and for samples, which have nothing to read from the database.
 */
const portal = (scopeId: string | undefined, search: string) =>
  tableQuery<PortalMatter[]>({
    key: ['juriva-portal', scopeId ?? null, search],
    tables: ['juriva_matters', 'juriva_events'],
    enabled: Boolean(scopeId) && !isSample(scopeId),
    // The double cast only names the expected shape; the answer isn't checked against PortalMatter
    // at run time.
    read: async () =>
      (await callDatabase('juriva_portal', {
        p_workspace_id: scopeId ?? '',
        p_search: search,
      })) as unknown as PortalMatter[],
  })

/** The matters as their clients see them. */
export default function JurivaClientPortal() {
  const { scopeId } = useJuriva()
  const { open } = useFrame()
  const [search, setSearch] = useState('')
  // A single id, so opening one matter closes the one that was open.
  const [openId, setOpenId] = useState<string>()
  // Both the database query and the sample filter go by this value, while the input shows what is
  // typed.
  const settled = useSettled(search)
  const real = useQuery(portal(scopeId, settled))
  // Called for real workspaces too, because hooks have to run in the same order at each render.
  const [matters, events] = [useSampleList(sampleMatters), useSampleList(sampleEvents)]
  // Filters on the sample records before converting them, by title and client. It is worked out
  // again only when the samples or the settled search change.
  const made = useMemo(
    () =>
      matters
        .filter(({ title, client }) => matchesSearch(settled, [title, client]))
        .map((matter) => shownMatter(matter, events)),
    [matters, events, settled],
  )
  // Samples are dressed up as a finished query: data at hand, no error, and a refetch that does
  // nothing.
  const query = isSample(scopeId) ? { data: made, error: null, refetch: () => undefined } : real
  return (
    <>
      <PracticeMark />
      <Toolbar>
        <SearchField label="Search matters" value={search} onValueChange={setSearch} />
        <p className="text-muted-foreground">
          This is what clients see. Invite them from their matter’s file.
        </p>
      </Toolbar>
      <QueryView
        query={query}
        failure="The matters could not be loaded."
        empty={<EmptyState icon={SearchX} title="No matters found" />}
      >
        {(shown) => (
          <ul className="flex flex-col gap-3">
            {shown.map((matter) => (
              <li key={matter.id} className="flex flex-col gap-1">
                <JurivaPortalMatter
                  matter={matter}
                  isOpen={matter.id === openId}
                  onToggle={setOpenId}
                />
                {matter.id === openId && (
                  <Button
                    variant="ghost"
                    size="sm"
                    className="self-end"
                    onClick={() => open(`matter-detail/${matter.id}/client`)}
                  >
                    Who has its link
                  </Button>
                )}
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </>
  )
}

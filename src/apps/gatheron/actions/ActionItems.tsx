/*
 * Lists the action items of the whole workspace, narrowed by status and by a search. The query
 * loads the items once, and both filters work on the loaded list at each render, so changing them
 * asks the server for nothing here. Each row gets a link back to its recording, and the callbacks
 * for changing and deleting only if the reader can edit.
 */
import { useQuery } from '@tanstack/react-query'
import { ListChecks, SearchX } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useGatheron } from '../parts/useGatheron.ts'
import { actionItemsOf, recordedItems, updateActionItem } from '../records/actionItems.ts'
import { ActionItemRow } from './ActionItemRow.tsx'
import { useMakeTask } from './useMakeTask.ts'

/**
 * `as const` keeps each value a literal type, so that it fits the state of `filter` rather than
 * widening to string.
 */
const filters = [
  { value: 'open' as const, label: 'Open' },
  { value: 'done' as const, label: 'Done' },
  { value: 'all' as const, label: 'All' },
]

/**
 * Limits the rows drawn, not those searched: the filters run first, over everything loaded. Of 620
 * matches 500 are drawn and the note below the list appears; at exactly 500 it does not. The note
 * calls them the latest, which relies on the query giving the newest first.
 */
const mostShown = 500

/** What people have promised in the workspace's meetings. */
export default function ActionItems() {
  const { workspaceId, canEdit } = useGatheron()
  const { open } = useFrame()
  // Called once here and shared by the rows. It is undefined where no task can be made, and the
  // rows then leave the entry out.
  const makeTask = useMakeTask()
  const query = useQuery(actionItemsOf(workspaceId))
  const [filter, setFilter] = useState<'open' | 'done' | 'all'>('open')
  const [search, setSearch] = useState('')
  // Stays undefined until data is there, instead of becoming an empty list. Under `open`, an item
  // in progress passes, since false === false, and a done one is dropped, since true === false
  // fails. Under `all`, the search alone decides.
  const rows = query.data?.filter(
    ({ status, text, assignee_name }) =>
      (filter === 'all' || (status === 'done') === (filter === 'done')) &&
      matchesSearch(search, [text, assignee_name]),
  )
  // The view is given the filtered rows in place of the query's data, so it is empty in two cases.
  // `query.data` tells them apart: items that were filtered away, or none in the workspace at all.
  return (
    <>
      <Toolbar>
        <SegmentedControl label="Show" options={filters} value={filter} onValueChange={setFilter} />
        <SearchField
          label="Search tasks and people"
          value={search}
          onValueChange={setSearch}
          className="w-64"
        />
      </Toolbar>
      <QueryView
        query={{ data: rows, error: query.error, refetch: query.refetch }}
        failure="The action items could not be loaded."
        isEmpty={(all) => all.length === 0}
        empty={
          query.data?.length ? (
            <EmptyState
              icon={SearchX}
              title="Nothing here"
              description={filter === 'open' ? 'All promises are kept.' : 'Try another search.'}
            />
          ) : (
            <EmptyState
              icon={ListChecks}
              title="No action items yet"
              description="They are found when a recording is written down, and you add your own there."
              actionLabel="Library"
              onAction={() => open('library')}
            />
          )
        }
      >
        {(all) => (
          <>
            <ul className="divide-y rounded-lg border bg-card">
              {all.slice(0, mostShown).map((item) => (
                <ActionItemRow
                  key={item.id}
                  item={item}
                  onMakeTask={makeTask}
                  source={{
                    title: item.recording.title,
                    onOpen: () => open(`library/${item.recording_id}`),
                  }}
                  {...(canEdit && {
                    // Without `canEdit` the spread is of `false`, which adds no props, and the row
                    // can only be read.
                    onUpdate: (updates) => updateActionItem(item.id, updates),
                    onDelete: () => recordedItems.remove(item.id),
                  })}
                />
              ))}
            </ul>
            {all.length > mostShown && (
              <p className="text-muted-foreground">
                The latest {mostShown}. Search to find the others.
              </p>
            )}
          </>
        )}
      </QueryView>
    </>
  )
}

/*
 * Shows the sections of one page beside the editor of one of them. Page and section come from the
 * frame's address rather than from state, so opening a section means going to its address, and
 * what is shown follows from there. On a narrow screen list and editor take turns, and on a wide
 * one they stand side by side. One command for a new section serves the shortcut, the empty page
 * and the list.
 */
import { FileText, Plus } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { type PageKey, pages } from '../parts/pages.ts'
import { useOfferly } from '../parts/useOfferly.ts'
import { sections } from '../records/sections.ts'
import { NewSectionDialog } from './NewSectionDialog.tsx'
import { SectionEditor } from './SectionEditor.tsx'
import { SectionList } from './SectionList.tsx'

/** One page: its sections in their order, and the one that is being written. */
export default function PageEditor() {
  const { view, detail, open, isNarrow } = useFrame()
  // The page is the view's name without its ending, as the dashboard puts it together. The cast
  // checks nothing, so each view that uses this editor has to be named after a page key.
  const page = view.replace(/-editor$/, '') as PageKey
  const { workspaceId, canEdit } = useOfferly()
  const { query } = sections.useList(workspaceId)
  const [isAdding, setAdding] = useState(false)
  // With an id it opens the section, and without one it goes back to the bare view: the empty id
  // is filtered out, so no slash is left at the end.
  const show = (id = '') => open([view, id].filter(Boolean).join('/'))
  const add: Command = {
    id: 'offerly.section.add',
    label: 'New section',
    icon: Plus,
    shortcut: '⌘N',
    available: canEdit && Boolean(workspaceId),
    run: () => setAdding(true),
  }
  useCommands([add])
  return (
    <>
      <QueryView
        query={{ ...query, data: query.data?.filter((section) => section.page === page) }}
        failure="The sections could not be loaded."
        empty={
          <EmptyState
            icon={FileText}
            title="No sections yet"
            description={`${pages.find(({ key }) => key === page)?.purpose}: write it section by section, and publish each when it is ready.`}
            command={add}
            className="m-auto"
          />
        }
      >
        {(rows) => {
          // `undefined` when the address names no section, or one that isn't on this page, for
          // instance after it was deleted.
          const named = rows.find(({ id }) => id === detail)
          // Where both have room, something is always open.
          const shown = named ?? (isNarrow ? undefined : rows[0])
          // The list gives way only when the screen is narrow and a section is open. The key on
          // `SectionEditor` makes a new one for each section. Without it, the text keeper and the
          // typed title of the former section would stay in place under the next one.
          return (
            <div className="flex h-full min-h-0">
              {!(isNarrow && shown) && (
                <SectionList
                  key={page}
                  page={page}
                  rows={rows}
                  shownId={shown?.id}
                  add={add}
                  onOpen={show}
                />
              )}
              {shown && (
                <SectionEditor
                  key={shown.id}
                  section={shown}
                  onBack={isNarrow ? () => show() : undefined}
                />
              )}
            </div>
          )
        }}
      </QueryView>
      {isAdding && workspaceId && (
        <NewSectionDialog
          workspaceId={workspaceId}
          page={page}
          onAdded={show}
          onClose={() => setAdding(false)}
        />
      )}
    </>
  )
}

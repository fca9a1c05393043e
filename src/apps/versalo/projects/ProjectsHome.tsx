/*
 * Lists the projects of the workspace as cards, filtered by a search text and by whether they are
 * archived, and takes in new files by drop. Files and translations are loaded once for the
 * workspace and grouped by project, so that each card finds its count and progress by id. Two
 * pieces of state decide which dialog is open: one for creating or editing a project, one for
 * importing dropped files. Both dialogs also wait for a workspace id.
 */
import { FolderOpen, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { sourceFileTypes } from '#lib/localisation/readSource.ts'
import { matchesSearch } from '#lib/text.ts'
import { ImportDialog } from '../exchange/ImportDialog.tsx'
import { useVersalo } from '../parts/useVersalo.ts'
import { files, progressOf, translations } from '../records/files.ts'
import { type Project, projects } from '../records/projects.ts'
import { ProjectCard } from './ProjectCard.tsx'
import { ProjectDialog } from './ProjectDialog.tsx'
import { projectCommands } from './projectCommands.ts'

/**
 * Built once outside the component because it depends on nothing. The opacity falls by 0.1 per
 * card, from 1 for the first to 0.5 for the sixth, so the placeholders fade out towards the end.
 */
const loading = (
  <div className="grid gap-3 @2xl/view:grid-cols-2 @5xl/view:grid-cols-3">
    {Array.from({ length: 6 }, (_, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: they stand for nothing yet
      <Skeleton key={i} className="h-40" style={{ opacity: 1 - 0.1 * i }} />
    ))}
  </div>
)

/** What is translated at the moment, and the place for the next file. */
export function ProjectsHome() {
  const { open } = useFrame()
  const { workspaceId, canEdit } = useVersalo()
  const { query } = projects.useList(workspaceId)
  const { rows: allFiles } = files.useList(workspaceId)
  const { rows: allTranslations } = translations.useList(workspaceId)
  // Search text and the choice of open or archived go through `useListState` under a key each,
  // unlike the dialogs below, which are plain state and start closed on every mount.
  const [search, setSearch] = useListState('search', '')
  const [shown, setShown] = useListState<'open' | 'archived'>('shown', 'open')
  // Holds three cases in one value: undefined for no dialog, 'new' for an empty form, and a
  // project for editing that one. 'new' is turned back into undefined when it is passed on as the
  // `project` prop.
  const [edited, setEdited] = useState<Project | 'new'>()
  const [dropped, setDropped] = useState<File[]>()
  // Grouping once spares every card a pass over all files and translations. Typing in the search
  // field renders anew but leaves both lists alone, so the maps are reused. A project without
  // files has no entry, which is why the lookups below fall back to 0 and to an empty list.
  const byProject = useMemo(
    () => ({
      files: Map.groupBy(allFiles, (file) => file.project_id),
      translations: Map.groupBy(allTranslations, (translation) => translation.project_id),
    }),
    [allFiles, allTranslations],
  )
  // Needs a workspace as well as the right to edit, because the dialog isn't rendered without a
  // workspace id.
  const add: Command = {
    id: 'versalo.project.add',
    label: 'New project',
    icon: Plus,
    shortcut: 'n',
    available: canEdit && Boolean(workspaceId),
    run: () => setEdited('new'),
  }
  useCommands([add])
  return (
    <>
      <Toolbar>
        <SearchField label="Search projects" value={search} onValueChange={setSearch} />
        <SegmentedControl
          label="Which projects"
          options={[
            { value: 'open', label: 'Open' },
            { value: 'archived', label: 'Archived' },
          ]}
          value={shown}
          onValueChange={setShown}
        />
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      {canEdit && (
        <FileDrop
          multiple
          picks={sourceFileTypes}
          title="Drop files here to translate them"
          hint="XLIFF, PO, JSON, YAML, CSV or plain text"
          onFiles={setDropped}
          className="shrink-0"
        />
      )}
      <QueryView query={query} loading={loading} failure="Failed to load projects">
        {(rows) => {
          // Both sides of the comparison are booleans, so every status other than archived counts
          // as open: a draft gives false === false under "Open" and stays, an archived project
          // gives true === false and drops out. The search then looks at name and description.
          const found = rows.filter(
            (project) =>
              (project.status === 'archived') === (shown === 'archived') &&
              matchesSearch(search, [project.name, project.description]),
          )
          // Tells two cases apart: with projects in the workspace and a search text the words are
          // given as the reason, otherwise the list itself is called empty.
          if (found.length === 0) {
            return (
              <EmptyHint
                icon={FolderOpen}
                title={
                  rows.length && search ? 'No project has these words' : 'No projects here yet'
                }
                hint="A project holds the files of one job, with all the languages they are translated into."
              />
            )
          }
          return (
            <ul className="grid shrink-0 gap-3 @2xl/view:grid-cols-2 @5xl/view:grid-cols-3">
              {found.map((project) => (
                <li key={project.id}>
                  <ProjectCard
                    project={project}
                    fileCount={byProject.files.get(project.id)?.length ?? 0}
                    progress={progressOf(byProject.translations.get(project.id) ?? [])}
                    commands={projectCommands(project, {
                      canEdit,
                      // No `onRemoved` is passed along here, as deleting a project from its card
                      // leaves the user on this list.
                      onEdit: () => setEdited(project),
                    })}
                  />
                </li>
              ))}
            </ul>
          )
        }}
      </QueryView>
      {edited && workspaceId && (
        <ProjectDialog
          workspaceId={workspaceId}
          project={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
          onAdded={(id) => open(`projects/${id}`)}
        />
      )}
      {dropped && workspaceId && (
        <ImportDialog
          workspaceId={workspaceId}
          files={dropped}
          onClose={() => setDropped(undefined)}
        />
      )}
    </>
  )
}

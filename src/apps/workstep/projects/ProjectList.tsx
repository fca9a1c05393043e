/*
 * Draws the sidebar's list of projects with its loading, failure and empty states, and a button
 * for the archive when something is in it. Projects and rights come from the app context, and
 * dialogs are requested through its `ask`. Hovering or selecting a row loads that project's tasks
 * and sections into the query cache ahead of the screen that shows them. Editing handlers are
 * passed to the rows only if the user can edit.
 */
import { Archive, Plus } from 'lucide-react'
import { useRef } from 'react'
import { queryClient } from '#core/data/queries.ts'
import { navItemClass } from '#core/frame/NavItem.tsx'
import { keptRows } from '#core/live/useKeptList.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { archiveProject, toggleFavorite } from '../records/projects.ts'
import { sectionRows, taskRows } from '../records/taskRows.ts'
import { ProjectListRow } from './ProjectListRow.tsx'

/** The workspace's projects in the sidebar, favourites first. */
export function ProjectList() {
  const app = useWorkstepApp()
  const { projects, archived, query, canEdit, userId, selectedProjectId, openProject, ask } = app
  // The ids whose reads were started from this list. It is a ref because a change to it needs no
  // new render.
  const prefetched = useRef(new Set<string>())
  const prefetch = (id: string) => {
    if (prefetched.current.has(id)) return
    // Noted before the reads begin, so that a hover followed by a click doesn't start them twice.
    // The id is taken out again if either read fails.
    prefetched.current.add(id)
    // The cast lets both kinds go through the same call.
    const reads = [taskRows, sectionRows].map((kind) =>
      queryClient.fetchQuery(keptRows(kind as typeof taskRows, userId, id)),
    )
    // What failed is read again when the project is opened.
    Promise.all(reads).catch(() => prefetched.current.delete(id))
  }
  // Copied first, because `sort` works in place and would reorder the context's own array. Sorting
  // is stable, so within favourites and within the rest the given order stays: A, B (favourite), C
  // becomes B, A, C.
  const ordered = [...projects].sort((a, b) => Number(b.is_favorite) - Number(a.is_favorite))
  return (
    // A long name is cut, and doesn’t widen the list.
    <section aria-label="Projects" className="mt-3 flex flex-col [contain:inline-size]">
      <header className="flex h-7 items-center pl-2 font-medium text-muted-foreground text-xs">
        <h2>Projects</h2>
        {canEdit && (
          <IconButton
            icon={Plus}
            size="icon-sm"
            label="New project"
            className="ml-auto"
            onClick={() => ask({ kind: 'project' })}
          />
        )}
      </header>
      {!query.data &&
        (query.error ? (
          <LoadFailure error={query.error} onRetry={query.refetch} className="px-2 py-3" />
        ) : (
          <ListSkeleton items={3} showAvatar={false} className="px-2" />
        ))}
      {ordered.map((project) => (
        <ProjectListRow
          key={project.id}
          project={project}
          isSelected={project.id === selectedProjectId}
          onSelect={() => {
            // Its tasks are on their way while the screen is drawn.
            prefetch(project.id)
            // Runs without waiting for the prefetch, so a slow or failed read doesn't hold up the
            // opening.
            openProject(project.id)
          }}
          onHoverPrefetch={prefetch}
          {...(canEdit && {
            // Spreading `false` adds nothing, so for a reader these three props are absent, and
            // the row then draws no menu.
            onDelete: () => void archiveProject(project),
            onToggleFavorite: () => void toggleFavorite(project),
            onOpenSettings: () => ask({ kind: 'settings', project }),
          })}
        />
      ))}
      {query.data && projects.length === 0 && (
        <p className="px-2 py-1 text-muted-foreground text-xs">
          {canEdit ? 'Begin with the plus above.' : 'No projects yet.'}
        </p>
      )}
      {archived.length > 0 && (
        <button type="button" className={navItemClass} onClick={() => ask({ kind: 'archive' })}>
          <Archive aria-hidden />
          <span className="min-w-0 flex-1 truncate">Archive</span>
          <span className="text-xs tabular-nums">{archived.length}</span>
        </button>
      )}
    </section>
  )
}

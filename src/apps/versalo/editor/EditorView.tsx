/*
 * Opens the translation named in the address by joining three workspace lists, translations, files
 * and projects, and hands the result to the segment editor. The lists are loaded together, and the
 * editor appears once all three are there. If the translation is no longer in its list, the view
 * looks for a segment that names the old one as its former id and moves the address on to it.
 * Where no translation, file or project is found, an empty state leads back to the projects.
 */
import { useQuery } from '@tanstack/react-query'
import { FolderX } from 'lucide-react'
import { useEffect } from 'react'
import { useSearchParams } from 'react-router'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { readStored } from '#core/frame/useStoredValue.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { readText } from '#lib/read.ts'
import { useVersalo } from '../parts/useVersalo.ts'
import { files, translations } from '../records/files.ts'
import { projects } from '../records/projects.ts'
import { LoadingSegments } from './LoadingSegments.tsx'
import { SegmentEditor } from './SegmentEditor.tsx'
import { placeKey } from './useEditor.ts'

/** The segment that goes on with the first of these of a former version. */
const nextOf = (formerIds: readonly string[]) =>
  tableQuery({
    key: ['versalo-next', ...formerIds],
    tables: ['versalo_translations'],
    enabled: formerIds.length > 0,
    async read() {
      const found = dataOf(
        await supabase
          .from('versalo_segments')
          .select('id, translation_id, former_id')
          .in('former_id', formerIds),
      )
      // The database returns the matches in no promised order, so the successor of the first id is
      // picked explicitly and any other match serves as the fallback. Null, not undefined, stands
      // for no match, because a query function may not resolve to undefined.
      return found?.find(({ former_id }) => former_id === formerIds[0]) ?? found?.[0] ?? null
    },
  })

/** One file in one language, full-window. */
export default function EditorView() {
  const { detail, open } = useFrame()
  const { workspaceId } = useVersalo()
  const all = translations.useList(workspaceId)
  const allFiles = files.useList(workspaceId)
  const allProjects = projects.useList(workspaceId)
  // The id ends at the first slash or question mark, so "abc?segment=7" gives "abc".
  const [id] = detail.split(/[/?]/)
  const [params] = useSearchParams()
  const segmentId = params.get('segment') ?? undefined
  const read = [all.query, allFiles.query, allProjects.query]
  // Absence counts only once the list has arrived. Without the check for data, each translation
  // would seem gone during loading and set off a search for its successor.
  const isGone = all.query.data !== undefined && !all.rows.some((each) => each.id === id)
  // Notices lead to the version of the file that there was when they were written, and whoever works in it goes on.
  const lastIds = [segmentId ?? '', readText(readStored(placeKey(id ?? '')), '')].filter(Boolean)
  // An empty list of ids disables the query, so nothing is asked while the translation exists. The
  // segment in the address stands before the stored place and therefore wins in nextOf.
  const { data: next } = useQuery(nextOf(isGone ? lastIds : []))
  // Navigation changes state outside this component, so it waits for an effect and does not run
  // during render.
  useEffect(() => {
    if (next) open(`editor/${next.translation_id}?segment=${next.id}`)
  }, [next, open])
  return (
    <QueryView
      query={{
        data: read.every(({ data }) => data) ? true : undefined,
        error: read.find(({ error }) => error)?.error ?? null,
        // The three queries stand as one towards QueryView, so a retry has to start them all,
        // whichever failed.
        refetch: () => read.map(({ refetch }) => refetch()),
      }}
      loading={<LoadingSegments />}
      failure="Failed to load segments"
    >
      {() => {
        const translation = all.rows.find((each) => each.id === id)
        const file = allFiles.rows.find((each) => each.id === translation?.file_id)
        const project = allProjects.rows.find((each) => each.id === translation?.project_id)
        if (!translation || !file || !project) {
          return (
            <EmptyState
              icon={FolderX}
              title="Project not found"
              description="The project may have been deleted."
              actionLabel="Go Back"
              onAction={() => open('projects')}
              className="m-auto"
            />
          )
        }
        // The key remounts the editor when another translation is opened, so state held for one
        // language or file does not carry over into the next. A change of segmentId alone keeps it
        // mounted.
        return (
          <SegmentEditor
            key={translation.id}
            translation={translation}
            file={file}
            project={project}
            segmentId={segmentId}
          />
        )
      }}
    </QueryView>
  )
}

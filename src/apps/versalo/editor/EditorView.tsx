import { FolderX } from 'lucide-react'
import { useSearchParams } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useVersalo } from '../parts/useVersalo.ts'
import { files, translations } from '../records/files.ts'
import { projects } from '../records/projects.ts'
import { LoadingSegments } from './LoadingSegments.tsx'
import { SegmentEditor } from './SegmentEditor.tsx'

/** One file in one language, full-window. */
export default function EditorView() {
  const { detail, open } = useFrame()
  const { workspaceId } = useVersalo()
  const all = translations.useList(workspaceId)
  const allFiles = files.useList(workspaceId)
  const allProjects = projects.useList(workspaceId)
  const [id] = detail.split(/[/?]/)
  const [params] = useSearchParams()
  const read = [all.query, allFiles.query, allProjects.query]
  return (
    <QueryView
      query={{
        data: read.every(({ data }) => data) ? true : undefined,
        error: read.find(({ error }) => error)?.error ?? null,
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
        return (
          <SegmentEditor
            key={translation.id}
            translation={translation}
            file={file}
            project={project}
            segmentId={params.get('segment') ?? undefined}
          />
        )
      }}
    </QueryView>
  )
}

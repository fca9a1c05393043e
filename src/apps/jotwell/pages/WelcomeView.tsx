import { QueryView } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { useJotwell } from './useJotwell.ts'
import { useMarkdownImport } from './useMarkdownImport.tsx'
import { WelcomeScreen } from './WelcomeScreen.tsx'

export default function WelcomeView() {
  const { tree, canEdit, open, addPage } = useJotwell()
  const { chooseFiles, chooseFolder, fileField } = useMarkdownImport()
  return (
    <QueryView
      query={tree.query}
      failure="The pages could not be loaded."
      loading={<ListSkeleton items={5} className="m-auto w-full max-w-md p-6" />}
    >
      {(pages) => (
        <>
          <WelcomeScreen
            pages={pages.filter(({ archived_at }) => !archived_at)}
            onCreatePage={canEdit ? () => addPage() : undefined}
            onImport={canEdit ? chooseFiles : undefined}
            onImportFolder={canEdit ? chooseFolder : undefined}
            onOpenPage={open}
          />
          {fileField}
        </>
      )}
    </QueryView>
  )
}
